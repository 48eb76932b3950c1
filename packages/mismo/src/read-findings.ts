import { withoutPapers } from "./limits";
import { factsOf, recordsBelow, xmlString } from "./values";
import { parseXml, type XmlRecord } from "./xml";

type Provider = "fannie-mae" | "freddie-mac";

interface SystemFindings {
  provider: Provider | undefined;
  decision: string | undefined;
  caseIdentifier: string | undefined;
}

export interface ReportedFindings extends SystemFindings {
  /** The tax numbers of the people in the file, in digits. */
  taxNumbers: string[];
}

const SYSTEMS: Readonly<Record<string, Provider>> = {
  DesktopUnderwriter: "fannie-mae",
  LoanProspector: "freddie-mac",
  LoanProductAdvisor: "freddie-mac",
};

const PERSONAL_NUMBERS = ["SocialSecurityNumber", "IndividualTaxpayerIdentificationNumber"];

/** The decision of an agency in its data file; undefined for a file without one. */
export function readFindings(xml: string, asked: Provider): ReportedFindings | undefined {
  let source: XmlRecord;
  try {
    source = parseXml(withoutPapers(xml));
  } catch {
    return undefined;
  }
  const systems = recordsBelow(source, "AUTOMATED_UNDERWRITING")
    .map((system): SystemFindings => ({
      provider: SYSTEMS[xmlString(system.AutomatedUnderwritingSystemType) ?? ""],
      decision: xmlString(system.AutomatedUnderwritingRecommendationDescription),
      caseIdentifier: xmlString(system.AutomatedUnderwritingCaseIdentifier),
    }))
    .filter((system) => Object.values(system).some(Boolean));
  // Loan files tell what both agencies have said, and of each of their runs.
  const own = systems.filter(({ provider }) => provider === asked);
  const [first, ...others] = own.length > 0 ? own : systems;
  if (!first) return undefined;
  const common = <Field extends keyof SystemFindings>(field: Field): SystemFindings[Field] | undefined =>
    others.every((other) => other[field] === first[field]) ? first[field] : undefined;
  return {
    provider: common("provider"),
    decision: common("decision"),
    caseIdentifier: common("caseIdentifier"),
    taxNumbers: factsOf(recordsBelow(source, "TAXPAYER_IDENTIFIER"), (identifier) =>
      PERSONAL_NUMBERS.includes(xmlString(identifier.TaxpayerIdentifierType) ?? "")
        ? xmlString(identifier.TaxpayerIdentifierValue)?.replaceAll(/\D/g, "")
        : undefined,
    ),
  };
}
