import { withoutPapers } from "./limits";
import { textBelow } from "./values";
import { parseXml, type XmlRecord } from "./xml";

export interface ReportedFindings {
  provider: "fannie-mae" | "freddie-mac" | undefined;
  decision: string | undefined;
  caseIdentifier: string | undefined;
}

const SYSTEMS: Readonly<Record<string, ReportedFindings["provider"]>> = {
  DesktopUnderwriter: "fannie-mae",
  LoanProspector: "freddie-mac",
  LoanProductAdvisor: "freddie-mac",
};

/** What an agency has decided, as its data file says it; nothing for a file that says nothing of it. */
export function readFindings(xml: string): ReportedFindings | undefined {
  let source: XmlRecord;
  try {
    source = parseXml(withoutPapers(xml));
  } catch {
    return undefined;
  }
  const findings = {
    provider: SYSTEMS[textBelow(source, "AutomatedUnderwritingSystemType") ?? ""],
    decision: textBelow(source, "AutomatedUnderwritingRecommendationDescription"),
    caseIdentifier: textBelow(source, "AutomatedUnderwritingCaseIdentifier"),
  };
  return Object.values(findings).some(Boolean) ? findings : undefined;
}
