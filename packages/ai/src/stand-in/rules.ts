import type { Turn } from "./conversation";
import { SAMPLES } from "./samples";

export interface Reply {
  reasoning?: string;
  text?: string;
  calls?: { name: string; input: Record<string, unknown> }[];
  /** How full the model says that it is. */
  fill?: number;
}

/** The reply to these words. It is asked again with each result, until it calls no more tools. */
type Rule = [words: RegExp, reply: (turn: Turn) => Reply];

const call = (text: string, name: string, input: Record<string, unknown>): Reply => ({
  text,
  calls: [{ name, input }],
});

const RULES: readonly Rule[] = [
  [
    /\bfail\b/i,
    () => {
      throw new Error("The model was told to fail.");
    },
  ],
  [/\bdeny\b/i, (turn) => failed(turn) ?? call("Let me try.", "get_loan", { loanKey: "NONE-0" })],
  [
    /\bthink\b/i,
    () => ({ reasoning: THOUGHTS, text: "I thought it over. Ask me about a loan and I'll look into it." }),
  ],
  [/\bask\b/i, askBack],
  [/\b(?:choose|select)\b.*?\b\d/i, chooseRate],
  [/\brates?\b/i, ofLoan(listRates)],
  [/\bfix\b/i, ofLoan(fix)],
  [/\bfindings\b/i, ofLoan(runFindings)],
  [/\bcompact\b/i, () => ({ text: "I read again what we talked about, and kept what matters.", fill: 1 })],
  [/\bfind\b/i, findLoans],
  [/\bloans\b.*\bclose\b/i, closingLoans],
];

export function replyTo(turn: Turn): Reply {
  const rule = RULES.find(([words]) => words.test(turn.text));
  if (rule) return rule[1](turn);
  if (turn.namesLoan) return ofLoan(describe)(turn);
  const sample = Object.keys(SAMPLES).find((word) => new RegExp(`\\b${word}\\b`, "i").test(turn.text));
  return { text: sample ? SAMPLES[sample]! : HELP };
}

const HELP = `I can look things up and change them with you. Try:

- **Find** a borrower, as in "find Camila"
- Name a loan with **@** to hear how it stands
- Ask for its **rates**, or have me **choose** one
- Let me **fix** what stands in its way, or run its **findings**`;

const THOUGHTS = `**Reading the question** It names no loan and no borrower, so there is nothing to look up yet.

**Weighing the options** I could list what I can do, or ask back. A short answer helps more than a long one, and the member can always go on from there with a loan, a name or a rate. Before I answer I make sure that nothing was left open earlier in this chat, that no change waits for an approval, and that what I say rests on what I know and on nothing else. That seems to be the case, so I keep it short and offer to look into a loan.`;

type LoanTurn = Turn & { loanKey: string };

function ofLoan(reply: (turn: LoanTurn) => Reply) {
  return (turn: Turn): Reply =>
    turn.loanKey ? reply({ ...turn, loanKey: turn.loanKey }) : { text: "Which loan? Name it with @ or by its number." };
}

const result = ({ results }: Turn, name: string) => results.find((each) => each.name === name);

/** Says what went wrong; a model must never make up what a tool didn't tell. */
function failed({ results }: Turn): Reply | undefined {
  const error = results.find((each) => each.error !== undefined)?.error;
  if (error === undefined) return undefined;
  return { text: error.includes("denied") ? "All right, I left it as it was." : `That didn't work: ${error}` };
}

type Values = Record<string, unknown>;
const list = (value: unknown): Values[] => (Array.isArray(value) ? (value as Values[]) : []);
const words = (value: unknown): string => (typeof value === "string" || typeof value === "number" ? String(value) : "");

/** A link that no name can break. */
const loanLink = (loanKey: string, name: string) =>
  `[${[loanKey, name.replace(/[[\]\r\n]+/g, " ")].filter(Boolean).join(" ")}](/loans/${loanKey})`;

function findLoans(turn: Turn): Reply {
  const query = turn.text
    .replace(/^.*?\bfind\b\s*(?:me\s+)?(?:the\s+)?(?:loans?\s+(?:of|for)\s+)?/is, "")
    .replace(/[?.!\s]+$/, "");
  const found = result(turn, "search_loans");
  if (!found) return call("", "search_loans", { query });
  const loans = list(found.output.loans);
  if (loans.length === 0) return failed(turn) ?? { text: `I found no loan for "${query}".` };
  const lines = loans.map(({ loanKey, borrower }) => `- ${loanLink(words(loanKey), words(borrower))}`);
  return { text: `${loans.length === 1 ? "Here it is" : "These match"}:\n\n${lines.join("\n")}` };
}

/** Loans that close this month: other periods need a real model. */
function closingLoans(turn: Turn): Reply {
  const found = result(turn, "list_loans");
  if (!found) {
    const month = turn.today.slice(0, 7);
    const last = new Date(Date.UTC(Number(month.slice(0, 4)), Number(month.slice(5)), 0)).getUTCDate();
    return call("", "list_loans", { closingFrom: `${month}-01`, closingTo: `${month}-${last}` });
  }
  const lines = list(found.output.loans).map(
    ({ loanKey, borrower, closingDate, closedOn }) =>
      `- ${loanLink(words(loanKey), words(borrower))}: ${words(closingDate ?? closedOn)}`,
  );
  const text = lines.length > 0 ? `These close this month:\n\n${lines.join("\n")}` : "None has a date in this month.";
  return failed(turn) ?? { text: `${text}\n\n${words(found.output.inClosingWithoutDate)}`.trim() };
}

function describe(turn: LoanTurn): Reply {
  const { loanKey } = turn;
  if (turn.results.length === 0) {
    const calls = ["get_loan", "get_loan_failures"].map((name) => ({ name, input: { loanKey } }));
    return { text: `I'll look at ${loanKey}.`, calls };
  }
  const loan = result(turn, "get_loan")?.output ?? {};
  if (!loan.loanKey) return failed(turn) ?? { text: `I know nothing about ${loanKey}.` };
  const facts = (
    [
      ["Stage", loan.stage],
      ["Product", loan.product],
      ["Loan amount", loan.loanAmount],
      ["Rate", loan.ratePercent && `${words(loan.ratePercent)}%`],
      ["Monthly payment", loan.monthlyPiti],
      ["Cash to close", loan.cashToClose],
      ["LTV", loan.ltvPercent && `${words(loan.ltvPercent)}%`],
      ["DTI", loan.dtiPercent && `${words(loan.dtiPercent)}%`],
      ["DSCR", loan.dscr],
    ] as const
  ).flatMap(([label, value]) => (value ? [`- **${label}:** ${words(value)}`] : []));
  const borrowers = list(loan.borrowers)
    .map(({ name }) => words(name))
    .join(" and ");
  const failures = list(result(turn, "get_loan_failures")?.output.failures);
  const open = Array.isArray(loan.stillOpen) ? (loan.stillOpen as string[]).map((line) => `- ${line}`).join("\n") : "";
  return {
    text: [
      `${loanLink(words(loan.loanKey), borrowers)}${loan.property ? `, ${words(loan.property)}` : ""}`,
      facts.join("\n"),
      open ? `Still open:\n\n${open}` : "Nobody has written anything down as open.",
      failures.length > 0 && `What needs attention:\n\n${failures.map(failureLine).join("\n")}`,
    ]
      .filter(Boolean)
      .join("\n\n"),
  };
}

const failureLine = ({ title, message }: Values) => `- **${words(title)}.** ${words(message)}`;

function listRates(turn: LoanTurn): Reply {
  const { loanKey } = turn;
  const found = result(turn, "list_loan_rate_options");
  if (!found) return call("", "list_loan_rate_options", { loanKey });
  const options = list(found.output.options);
  if (options.length === 0)
    return failed(turn) ?? { text: `There are no rates for ${loanKey}. ${words(found.output.toCheck)}`.trim() };
  const rows = options.map(
    ({ ratePercent, points, cost }) => `| ${words(ratePercent)}% | ${words(points)} | ${words(cost)} |`,
  );
  return {
    text: `Rates for ${words(found.output.product) || loanKey} today:\n\n| Rate | Points | Cost |\n| --- | ---: | ---: |\n${rows.join("\n")}\n\nSay "choose" with a rate, and I'll set it once you approve.`,
  };
}

function chooseRate(turn: Turn): Reply {
  // Skips the number within a loan's key.
  const rate = /\b(\d{1,2}(?:\.\d{1,3})?)\s*%?(?![\w-])/.exec(turn.text.replace(/\b[A-Z][A-Z\d]*-\d+\b/g, ""))?.[1];
  return ofLoan(({ loanKey }) => {
    if (!rate) return { text: "Which rate? Say it as a percentage, such as 6.25." };
    const done = result(turn, "select_loan_rate");
    if (!done) return call("", "select_loan_rate", { loanKey, ratePercent: Number(rate) });
    return failed(turn) ?? { text: `${loanLink(loanKey, "")} has a rate of ${rate}% now.` };
  })(turn);
}

function fix(turn: LoanTurn): Reply {
  const { loanKey } = turn;
  const found = result(turn, "get_loan_failures");
  if (!found) return call(`I'll see what stands in the way of ${loanKey}.`, "get_loan_failures", { loanKey });
  const applied = result(turn, "apply_loan_failure_suggestion");
  if (applied) return failed(turn) ?? { text: `Done. ${(applied.output.changed as string[]).join("; ")}` };
  const failures = list(found.output.failures);
  const suggestion = failures.flatMap((failure) => list(failure.suggestions)).find(({ canApply }) => canApply);
  if (suggestion)
    return call("There is something that I can do.", "apply_loan_failure_suggestion", {
      loanKey,
      suggestionId: suggestion.suggestionId,
    });
  if (failures.length === 0)
    return failed(turn) ?? { text: `${loanKey} has enough funds and keeps within the qualifying limits.` };
  return { text: `I can't mend this by myself:\n\n${failures.map(failureLine).join("\n")}` };
}

function runFindings(turn: LoanTurn): Reply {
  if (!result(turn, "run_findings")) return call("", "run_findings", { loanKey: turn.loanKey });
  return (
    failed(turn) ?? { text: `The findings of ${turn.loanKey} are running. They show on its findings page in a moment.` }
  );
}

function askBack(turn: Turn): Reply {
  const answered = result(turn, "ask_question");
  if (answered) return failed(turn) ?? { text: `You chose "${words(answered.output.answer)}". I'll remember that.` };
  return call("", "ask_question", {
    question: "What matters most for this borrower?",
    options: ["Lowest payment", "Lowest cash to close", "Fastest closing"],
  });
}
