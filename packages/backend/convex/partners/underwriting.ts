import { LPA_AIM_PROVIDERS } from "@velto/definitions/integrations/lpa";
import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { debtRatio, investorRatio } from "@velto/pricing/investor-ratio";
import { checkReceived } from "@velto/utils/check";
import { escapeMarkup } from "@velto/utils/escape-markup";
import { type Infer, v } from "convex/values";
import type { FieldsOf } from "../lib/rows";
import { choosePartner } from "./choosePartner";
import { type AgencyLogin, playedScore } from "./credit";
import { judgeLoanFile } from "./loanFile";
import { askWithLogin, playLogin } from "./logins";
import { base64Of, orderGateway, type Orders, vReturnedFile } from "./orderGateway";
import { plainPaper } from "./plainPaper";

export interface UnderwritingOrder {
  provider: "fannie-mae" | "freddie-mac";
  /** The organisation's connection with its opened secrets. */
  login: AgencyLogin & Record<string, unknown>;
  scenarioName: string;
  /** The case that this one continues. */
  caseIdentifier?: string;
  /** The whole application as MISMO 3.4, which both agencies judge. */
  loanFile: string;
  /** Services whose reports on assets and income go along with the submission, by Freddie Mac's codes. */
  verificationServices?: string[];
}

const vMessage = v.object({
  level: v.string(),
  category: v.string(),
  code: v.string(),
  message: v.string(),
  actionDescription: v.optional(v.string()),
  requiresAction: v.boolean(),
});

const vRequirement = v.object({
  category: v.string(),
  code: v.string(),
  borrowerLabel: v.optional(v.string()),
  message: v.string(),
});

/** Stored as the agency answers it. */
const vFindings = {
  /** Missing when the agency couldn't judge the loan; its messages say why. */
  decision: v.optional(v.string()),
  caseIdentifier: v.optional(v.string()),
  providerIdentifier: v.optional(v.string()),
  lpaTransactionIdentifier: v.optional(v.string()),
  collateralRelief: v.optional(v.string()),
  incomeRepresentation: v.optional(v.string()),
  employmentRelief: v.optional(v.string()),
  messages: v.array(vMessage),
  documentRequirements: v.array(vRequirement),
} satisfies FieldsOf<"ausFindings">;

export const vUnderwritingAnswer = v.object({
  ...vFindings,
  /** In dollars. */
  requiredReserves: v.optional(v.number()),
  files: v.array(vReturnedFile),
});
export type UnderwritingAnswer = Infer<typeof vUnderwritingAnswer>;

export interface SponsoringLender {
  institutionId: string;
  name: string;
}

export interface UnderwritingLogin extends AgencyLogin {
  institutionId?: string;
}

interface UnderwritingAgency extends Orders<UnderwritingOrder, UnderwritingAnswer> {
  /** Fails with a sentence for the member when the agency doesn't know the login. */
  testLogin(provider: UnderwritingOrder["provider"], login: UnderwritingLogin): Promise<void>;
  /** The lenders who sponsor this login, in the agency's order. */
  lenders(login: UnderwritingLogin): Promise<SponsoringLender[]>;
}

const vLenders = v.array(v.object({ institutionId: v.string(), name: v.string() }));

const MOST_DEBT = 50;
const LEAST_SCORE = 620;
const MOST_LOAN_TO_VALUE = { conventional: 97, fha: 97.75, usda: 100, va: 100, other: 97 };
const MOST_FOR_RELIEF = 80;

interface Figures {
  creditScore: number;
  dtiPercent: number;
  ltvPercent: number;
  isAboveLimit: boolean;
  /** In dollars a month. */
  payment: number;
}

/** The figures that the agency derives from the file alone. */
function figuresOf(
  { borrowers, loanSetup, subjectProperty }: Mismo34Loan,
  provider: UnderwritingOrder["provider"],
): Figures {
  const { loanAmount = 0, housingExpenses = [], statedMonthlyDebtsAmount = 0, statedMonthlyIncomeAmount } = loanSetup;
  const values = [subjectProperty?.estimatedValue, subjectProperty?.purchasePrice].filter((value) => value);
  const payment = housingExpenses.reduce((sum, { paymentAmount = 0 }) => sum + paymentAmount, 0);
  const debts = payment + statedMonthlyDebtsAmount;
  const ltvPercent = investorRatio((loanAmount / Math.min(...(values as number[]))) * 100);
  return {
    creditScore: Math.min(...borrowers.map(({ contact }) => playedScore(contact.ssn ?? contact.itin ?? ""))),
    // Without any income there is no ratio to compare with: rules of other agencies decide about such loans.
    dtiPercent: statedMonthlyIncomeAmount
      ? debtRatio((debts / statedMonthlyIncomeAmount) * 100, provider === "freddie-mac" ? "lpa" : "du")
      : 0,
    ltvPercent,
    isAboveLimit: ltvPercent > MOST_LOAN_TO_VALUE[loanSetup.programProvider ?? "conventional"],
    payment,
  };
}

type IncomeKind = keyof typeof INCOME_PAPERS;

/** The kinds of income that a borrower has. */
function incomeKinds({ employers, incomes }: Mismo34Loan["borrowers"][number]): IncomeKind[] {
  const jobs = employers
    .filter(({ status }) => status === "Current")
    .map(({ isSelfEmployment }): IncomeKind => (isSelfEmployment ? "selfEmployment" : "salary"));
  const hasOther = incomes.some(({ employerLabel }) => !employerLabel);
  return [...new Set([...jobs, ...(hasOther ? (["other"] as const) : [])])];
}

function decide({ creditScore, dtiPercent, isAboveLimit }: Figures): string {
  if (dtiPercent > MOST_DEBT || creditScore < LEAST_SCORE) return "Refer/Eligible";
  return isAboveLimit ? "Approve/Ineligible" : "Approve/Eligible";
}

/** The papers that prove each kind of income. */
const INCOME_PAPERS = {
  salary: { code: "INC-01", message: "The latest pay stub and the W-2 form of the last year." },
  selfEmployment: { code: "INC-02", message: "The signed tax returns of the last two years with all schedules." },
  other: { code: "INC-03", message: "An award letter or statement for income that comes from no job." },
};

const refusedFor = (code: string, message: string): UnderwritingAnswer => ({
  messages: [{ level: "error", category: "Submission", code, message, requiresAction: true }],
  documentRequirements: [],
  files: [],
});

export async function playedAnswer(order: Omit<UnderwritingOrder, "login">): Promise<UnderwritingAnswer> {
  const { provider, scenarioName } = order;
  if (/error/i.test(scenarioName))
    return refusedFor("E-1001", "The submission can't be underwritten. Review the loan's terms and submit it again.");
  const { loan, ...refused } = judgeLoanFile(order.loanFile);
  const faults = [...refused.faults, ...refused.missing];
  if (!order.loanFile.includes("<CreditReportIdentifier>")) faults.push("The credit report is missing.");
  if (faults.length > 0) {
    const [first, ...others] = faults.map((fault) => refusedFor("E-2001", fault));
    return { ...first!, messages: [first!, ...others].flatMap(({ messages }) => messages) };
  }
  const figures = figuresOf(loan, provider);
  const incomes = loan.borrowers.map((borrower) => ({
    borrowerName: borrower.contact.fullName,
    kinds: incomeKinds(borrower),
  }));
  const borrowerName = incomes.map((income) => income.borrowerName).join(" & ");
  const jobs = incomes.flatMap(({ kinds }) => kinds).filter((kind) => kind !== "other");
  const isSalaried = jobs.length > 0 && !jobs.includes("selfEmployment");
  const isDu = provider === "fannie-mae";
  const decision = decide(figures);
  const seed = new TextEncoder().encode(borrowerName).reduce((sum, byte) => (sum * 31 + byte) % 9_000_000, 7);
  const caseIdentifier = order.caseIdentifier ?? `${isDu ? "" : "L"}${1_000_000 + seed}`;
  const messages: UnderwritingAnswer["messages"] = [
    {
      level: "info",
      category: "Summary",
      code: isDu ? "0004" : "FCL0013",
      message: `The recommendation for this submission is ${decision}.`,
      requiresAction: false,
    },
  ];
  if (figures.dtiPercent > MOST_DEBT)
    messages.push({
      level: "error",
      category: "DebtToIncome",
      code: isDu ? "0198" : "FCL0345",
      message: "The total debt-to-income ratio is above the most that is accepted.",
      actionDescription: "Lower the monthly debts or document more income.",
      requiresAction: true,
    });
  if (figures.creditScore < LEAST_SCORE)
    messages.push({
      level: "error",
      category: "Credit",
      code: isDu ? "0227" : "FCL0412",
      message: "The credit score is below the least that is accepted.",
      requiresAction: true,
    });
  if (figures.isAboveLimit)
    messages.push({
      level: "warning",
      category: "LoanToValue",
      code: isDu ? "0315" : "FCL0521",
      message: "The loan-to-value ratio is above the limit of this program.",
      actionDescription: "Lower the loan amount.",
      requiresAction: true,
    });
  const services = (order.verificationServices ?? []).flatMap(
    (code) => LPA_AIM_PROVIDERS.find((service) => service.code === code)?.name ?? [],
  );
  if (services.length > 0)
    messages.push({
      level: "info",
      category: "Verification",
      code: "FCL0620",
      message: `Reports on assets and income are accepted from ${services.join(", ")}.`,
      requiresAction: false,
    });
  const documentRequirements = [
    ...incomes.flatMap(({ borrowerName: borrowerLabel, kinds }) =>
      kinds.map((kind) => ({ category: "Income", borrowerLabel, ...INCOME_PAPERS[kind] })),
    ),
    { category: "Assets", code: "AST-02", message: "Statements of the last two months for each account." },
  ];
  const findings = { decision, caseIdentifier, messages, documentRequirements };
  return {
    ...findings,
    providerIdentifier: isDu ? undefined : `LPA-${seed % 100_000}`,
    lpaTransactionIdentifier: isDu ? undefined : `TX${2_000_000 + seed}`,
    collateralRelief: figures.ltvPercent <= MOST_FOR_RELIEF ? "Eligible" : "Not Eligible",
    incomeRepresentation: isSalaried ? "Eligible" : "Not Eligible",
    employmentRelief: isDu ? undefined : "Unavailable",
    requiredReserves: Math.round(figures.payment * 2),
    files: await findingFiles({ provider, figures, borrowerName }, findings),
  };
}

async function findingFiles(
  { provider, figures, borrowerName }: Pick<UnderwritingOrder, "provider"> & { figures: Figures; borrowerName: string },
  {
    decision,
    caseIdentifier,
    messages,
    documentRequirements,
  }: Pick<UnderwritingAnswer, "decision" | "caseIdentifier" | "messages" | "documentRequirements">,
) {
  const isDu = provider === "fannie-mae";
  const percent = (value: number) => `${Math.round(value * 100) / 100}%`;
  const pdf = await plainPaper(isDu ? "Underwriting Findings" : "Feedback Certificate", [
    ["Borrower", borrowerName],
    [isDu ? "Case ID" : "LP Key", caseIdentifier ?? ""],
    ["Recommendation", decision ?? ""],
    [""],
    ["Qualification"],
    ["Credit score", String(figures.creditScore)],
    ["Total debt ratio", percent(figures.dtiPercent)],
    ["Loan to value", percent(figures.ltvPercent)],
    [""],
    ["Messages"],
    ...messages.map(({ code, message }) => [code, message] as [string, string]),
  ]);
  const xml = `<?xml version="1.0" encoding="UTF-8"?>
<Findings>
  <AUTOMATED_UNDERWRITING>
    <AutomatedUnderwritingCaseIdentifier>${escapeMarkup(caseIdentifier ?? "")}</AutomatedUnderwritingCaseIdentifier>
    <AutomatedUnderwritingRecommendationDescription>${escapeMarkup(decision ?? "")}</AutomatedUnderwritingRecommendationDescription>
    <AutomatedUnderwritingSystemType>${isDu ? "DesktopUnderwriter" : "LoanProspector"}</AutomatedUnderwritingSystemType>
  </AUTOMATED_UNDERWRITING>
${messages.map(({ code, level, message }) => `  <Message code="${code}" level="${level}">${escapeMarkup(message)}</Message>`).join("\n")}
  <EmbeddedReport encoding="base64">${base64Of(pdf)}</EmbeddedReport>
</Findings>
`;
  const html = `<!doctype html><meta charset="utf-8"><title>Document Checklist</title>
<style>body{font:15px/1.5 sans-serif;margin:32px;color:#1b1b1f}li{margin:8px 0}</style>
<h1>Document Checklist</h1><p>${escapeMarkup(borrowerName)}</p>
<ul>${documentRequirements.map(({ code, message }) => `<li><b>${code}</b> ${escapeMarkup(message)}</li>`).join("")}</ul>`;
  return [
    { title: isDu ? "DU Findings" : "LPA Feedback", type: "pdf", kind: "feedback", content: base64Of(pdf) },
    { title: "Findings Data.xml", type: "xml", content: base64Of(xml) },
    { title: "Document Checklist", type: "html", kind: "documentChecklist", content: base64Of(html) },
  ];
}

/** The scenario's name and its figures play everything that can happen. */
const standIn: UnderwritingAgency = {
  testLogin: async (_provider, login) => playLogin(login),
  async lenders(login) {
    playLogin(login);
    if (login.username.toLowerCase().includes("empty")) return [];
    return [
      { institutionId: "260118", name: "Tallowbridge Home Loans" },
      { institutionId: "260533", name: "Harborlight Wholesale" },
    ];
  },
  async place(_id, order) {
    if (/uncertain/i.test(order.scenarioName)) throw new Error("The underwriting agency is silent.");
    return playedAnswer(order);
  },
  recover: (_id, order) => playedAnswer(order),
};

export const underwritingAgency = () =>
  choosePartner({
    settings: "UNDERWRITING",
    client: (access): UnderwritingAgency => ({
      ...orderGateway(access, vUnderwritingAnswer),
      async testLogin(provider, login) {
        await askWithLogin(access, "/logins", { provider, login });
      },
      lenders: async (login) =>
        checkReceived(vLenders, await askWithLogin(access, "/lenders", { provider: "fannie-mae", login })),
    }),
    standIn,
    missing: "No underwriting agency is connected.",
  });
