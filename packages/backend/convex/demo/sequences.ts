import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { getTemplateTagField, toTemplateTagAttrs } from "@velto/definitions/template-tags";
import type { OutboundSequenceStep } from "@velto/sequences/outbound-sequences";
import { FIRST_STOP_RULES } from "../lib/engagement/stopRules";
import { waitOf } from "../lib/loan/sequenceRuns";
import { DAY } from "./facts";
import { loanWithKey } from "./loans";
import type { Demo } from "./people";

const HOUR = 3_600_000;

type Wait = OutboundSequenceStep["wait"];
/** Words in "@{…}" are fields of the loan, those in "#{…}" instructions for a passage that is still to be written. */
type Step = { wait: Wait } & ({ dial: true } | { sms: string } | { email: string; subject: string });

const wait = (amount: number, unit: Wait["unit"]): Wait => ({ amount, unit });

interface DemoSequence {
  name: string;
  description?: string;
  steps: readonly Step[];
  stopRules?: Doc<"outboundSequences">["stopRules"];
}

const SEQUENCES: readonly DemoSequence[] = [
  // The company's own rules end outreach at closing.
  { name: "Refinance Watch", steps: [], stopRules: FIRST_STOP_RULES },
  {
    name: "Past Client Check-In",
    stopRules: FIRST_STOP_RULES,
    description: "Stays in touch after closing.",
    steps: [
      { wait: wait(30, "days"), sms: "How is the new home? I'm here if anything comes up with your loan." },
      { wait: wait(30, "days"), subject: "Three months in", email: "Is everything going well with your payments?" },
    ],
  },
  {
    name: "Application Nudge",
    description: "Reminds borrowers who began an application.",
    steps: [
      { wait: wait(1, "hours"), sms: "You're nearly done with your application. Shall we finish it together?" },
      { wait: wait(1, "days"), dial: true },
      {
        wait: wait(2, "days"),
        subject: "Your application",
        email:
          "Hi @{primaryBorrower.firstName},\nyour application is saved. Two pages are left.\n@{emailSender.firstName}",
      },
    ],
  },
  {
    name: "New Lead Follow-Up",
    description: "The first week after somebody asks for a quote.",
    steps: [
      {
        wait: wait(0, "minutes"),
        sms: "Hi @{primaryBorrower.firstName}, thanks for asking about a home loan! #{Ask when we could talk for ten minutes.}",
      },
      { wait: wait(10, "minutes"), dial: true },
      {
        wait: wait(1, "days"),
        subject: "Your options",
        email:
          "Hi @{primaryBorrower.firstName},\nhere is how the next steps usually look. It takes ten minutes to see what you can afford.\n@{emailSender.firstName}",
      },
      { wait: wait(2, "days"), sms: "Do you have any questions so far, @{primaryBorrower.firstName}?" },
      { wait: wait(3, "days"), dial: true },
      { wait: wait(7, "days"), subject: "Still looking?", email: "I can check today's rates for you at any time." },
    ],
  },
];

const paragraph = (content: object[]) => ({ type: "paragraph", content });
const text = (words: string) => ({ type: "text", text: words });

const BADGES: Record<string, (words: string) => object> = {
  "@": (id) => ({ type: "templateTag", attrs: toTemplateTagAttrs(getTemplateTagField(id)!) }),
  "#": (prompt) => ({
    type: "generation",
    attrs: {
      id: crypto.randomUUID(),
      prompt: { type: "doc", content: [paragraph([text(prompt)])] },
      fallback: "When is a good time to talk?",
    },
  }),
};

function inline(line: string): object[] {
  const pieces = line.split(/([@#]\{[^}]*\})/).filter(Boolean);
  return pieces.map((piece) => (/^[@#]\{/.test(piece) ? BADGES[piece[0]!]!(piece.slice(2, -1)) : text(piece)));
}

const bodyOf = (message: string) =>
  JSON.stringify({ type: "doc", content: message.split("\n").map((line) => paragraph(inline(line))) });

function storedStep(step: Step, id: string): OutboundSequenceStep {
  if ("dial" in step) return { id, type: "dial", wait: step.wait };
  if ("sms" in step) return { id, type: "sms", wait: step.wait, body: bodyOf(step.sms) };
  return { id, type: "email", wait: step.wait, subject: step.subject, body: bodyOf(step.email) };
}

type Plan = Doc<"sequenceRuns">["plannedSteps"];
interface Sequence {
  _id: Id<"outboundSequences">;
  name: string;
  plan: Plan;
}

interface DemoRun {
  loanKey: string;
  sequence: string;
  /** The number of steps that are done. */
  done: number;
  daysAgo: number;
  end?: { status: "exited" | "failed"; reason: string };
  paused?: "resumable" | "byLoan";
}

const RUNS: readonly DemoRun[] = [
  { loanKey: "LAK-030", sequence: "New Lead Follow-Up", done: 3, daysAgo: 2, paused: "resumable" },
  { loanKey: "LAK-030", sequence: "Application Nudge", done: 1, daysAgo: 0.5 },
  { loanKey: "LAK-008", sequence: "New Lead Follow-Up", done: 2, daysAgo: 0.6 },
  { loanKey: "LAK-005", sequence: "New Lead Follow-Up", done: 2, daysAgo: 0.8 },
  { loanKey: "LAK-009", sequence: "Application Nudge", done: 2, daysAgo: 2.5 },
  { loanKey: "LAK-022", sequence: "Application Nudge", done: 1, daysAgo: 1.5, paused: "byLoan" },
  {
    loanKey: "LAK-018",
    sequence: "Application Nudge",
    done: 1,
    daysAgo: 9,
    end: { status: "exited", reason: "Appointment scheduled" },
  },
  {
    loanKey: "LAK-022",
    sequence: "New Lead Follow-Up",
    done: 3,
    daysAgo: 20,
    end: { status: "exited", reason: "Lead stage reached" },
  },
  {
    loanKey: "LAK-030",
    sequence: "Past Client Check-In",
    done: 0,
    daysAgo: 25,
    end: { status: "exited", reason: "Stopped manually" },
  },
  {
    loanKey: "LAK-013",
    sequence: "New Lead Follow-Up",
    done: 3,
    daysAgo: 15,
    end: { status: "failed", reason: "Three steps in a row could not be sent." },
  },
  // Loans of the other team.
  ...["RIV-002", "RIV-003", "RIV-004"].map((loanKey, index) => ({
    loanKey,
    sequence: "Application Nudge",
    done: 3,
    daysAgo: 11 + index,
  })),
];

/** The number of loans whose runs have ended. */
const COMPLETED = 30;

/** The sequences, with the loans that went or still go through them. */
export async function addDemoSequences(ctx: MutationCtx, { orgId, now }: Demo): Promise<void> {
  const sequences = new Map<string, Sequence>();
  for (const { steps, ...fields } of SEQUENCES) {
    const updatedAt = now - 40 * DAY;
    const _id = await ctx.db.insert("outboundSequences", { orgId, ...fields, updatedAt });
    const plan: Plan = [];
    for (const [position, each] of steps.entries()) {
      const step = storedStep(each, crypto.randomUUID());
      const row = { orgId, sequenceId: _id, position, revision: 1, updatedAt, step };
      const stepId = await ctx.db.insert("outboundSequenceSteps", row);
      plan.push({ stepId, revision: 1, type: step.type, wait: step.wait, step });
    }
    sequences.set(fields.name, { _id, name: fields.name, plan });
  }
  for (let index = COMPLETED; index > 0; index -= 1) {
    const sequence = sequences.get(index % 3 ? "New Lead Follow-Up" : "Application Nudge")!;
    const loanKey = `LAK-${String(index).padStart(3, "0")}`;
    await addRun(ctx, { orgId, now }, sequence, {
      loanKey,
      sequence: sequence.name,
      done: sequence.plan.length,
      daysAgo: 30 + index,
    });
  }
  // Lists show them in the order in which they began.
  for (const run of RUNS.toSorted((a, b) => b.daysAgo - a.daysAgo))
    await addRun(ctx, { orgId, now }, sequences.get(run.sequence)!, run);
}

async function addRun(
  ctx: MutationCtx,
  { orgId, now }: Pick<Demo, "orgId" | "now">,
  { _id: sequenceId, name: sequenceName, plan }: Sequence,
  { loanKey, done, daysAgo, end, paused }: DemoRun,
): Promise<void> {
  const loan = await loanWithKey(ctx, orgId, loanKey);
  if (!loan) return;
  const startedAt = Math.round(now - daysAgo * DAY);
  const dueTimes = plan.map((_, index) => plan.slice(0, index + 1).reduce((at, step) => at + waitOf(step), startedAt));
  const isDone = done === plan.length;
  const status = end?.status ?? (isDone ? "completed" : "running");
  const lastAt = (dueTimes[done - 1] ?? startedAt) + HOUR / 6;
  const runId = await ctx.db.insert("sequenceRuns", {
    orgId,
    sequenceId,
    sequenceName,
    loanId: loan._id,
    plannedSteps: plan,
    nextIndex: done,
    startedAt,
    status,
    requestId: crypto.randomUUID(),
    finishedAt: status === "running" ? undefined : lastAt,
    exitReason: end?.status === "exited" ? end.reason : undefined,
    error: end?.status === "failed" ? end.reason : undefined,
    paused: paused !== undefined,
    resumable: paused === "resumable",
    pausedAt: paused && lastAt,
    // The next step is due a day from now at the earliest, so that nothing leaves before a member has looked at it.
    nextDueAt: status === "running" ? Math.max(dueTimes[done]!, now + DAY) : undefined,
  });
  for (const [index, { stepId, revision, type, wait: waited }] of plan.slice(0, done).entries()) {
    const at = dueTimes[index]!;
    const failed = end?.status === "failed";
    await ctx.db.insert("outboundSequenceStepRuns", {
      runId,
      stepId,
      revision,
      type,
      wait: waited,
      startedAt: at,
      completedAt: at + 4000,
      ...(failed
        ? { kind: "failed" as const, error: "The number can't be reached." }
        : { kind: "success" as const, acceptedAt: at + 2000 }),
    });
  }
}
