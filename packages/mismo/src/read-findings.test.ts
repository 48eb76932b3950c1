import { expect, test } from "vitest";
import { readFindings } from "./read-findings";

const run = (system: string, decision: string, caseIdentifier: string) => `<AUTOMATED_UNDERWRITING>
  <AutomatedUnderwritingCaseIdentifier>${caseIdentifier}</AutomatedUnderwritingCaseIdentifier>
  <AutomatedUnderwritingRecommendationDescription>${decision}</AutomatedUnderwritingRecommendationDescription>
  <AutomatedUnderwritingSystemType>${system}</AutomatedUnderwritingSystemType>
</AUTOMATED_UNDERWRITING>`;
const lpa = run("LoanProductAdvisor", "Accept", "L81");
const du = run("DesktopUnderwriter", "Approve/Eligible", "1204417");
const LPA = { provider: "freddie-mac", decision: "Accept", caseIdentifier: "L81" };
const DU = { provider: "fannie-mae", decision: "Approve/Eligible", caseIdentifier: "1204417" };

test.each([
  ["the one that is asked for", [lpa, du], DU],
  ["the only one", [lpa], LPA],
  [
    "a case whose runs disagree",
    [run("DesktopUnderwriter", "Refer/Eligible", "1204417"), du],
    { ...DU, decision: undefined },
  ],
  ["nothing", [], undefined],
])("of what the agencies have said a loan file tells %s", (_, runs, expected) => {
  const found = readFindings(`<LOAN>${runs.join("")}</LOAN>`, "fannie-mae");
  expect(found).toEqual(expected && { ...expected, taxNumbers: [] });
});
