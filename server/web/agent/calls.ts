/*
 * Carries a model's tool call from its start to its result, in one step or two. A tool that can
 * answer at once gives a result straight away; a change or a question becomes an open request that
 * waits for the member. The member's reply is first checked and turned into words, and settling
 * the request then uses them as the output or carries out the planned writes. Failures of tools
 * become results too, so that the model hears of them.
 */
import { randomUUID } from "node:crypto";
import type { AgentInputRequest, AgentInputResponse } from "@velto/agent-chat/events";
import { getMessageLength, LONGEST_MESSAGE } from "@velto/agent-chat/events";
import type { ModelCall } from "@velto/ai/model";
import { LOCALE } from "@velto/utils/locale";
import type { ConvexHttpClient } from "convex/browser";
import { AgentRefusal } from "./refusal";
import { sentenceOf } from "./sentence";
import { storable } from "./storable";
import type { OpenRequest } from "./store";
import { carryOut, type Plan, type Question, type ToolContext, ToolError } from "./tools/tool";
import { tools } from "./tools/tools";

/** How a call ended: what the member is told, and what the model hears. */
export interface Result {
  /**
   * Exactly one of the three: the output, a sentence on what failed, or a denial.
   */
  told: { output: unknown } | { error: string } | { denied: true };
  heard: object;
}

/**
 * Converted once, so that the member and the model get the same value.
 */
const succeeded = (output: object): Result => {
  const shown = storable(output) as object;
  return { told: { output: shown }, heard: shown };
};

const failed = (error: unknown): Result => {
  const sentence = sentenceOf(error);
  return { told: { error: sentence }, heard: { error: sentence } };
};

/** Runs tools that only read. For a change it returns what the member has to approve. */
export async function beginCall(call: ModelCall, context: ToolContext): Promise<Result | OpenRequest> {
  const { id: toolCallId, name: toolName, input } = call;
  try {
    const tool = tools.get(toolName);
    if (!tool) throw new ToolError(`There is no tool named "${toolName}".`);
    if (!input) throw new ToolError("The arguments must be a JSON object.");
    const outcome = await tool.begin(input, context);
    if ("result" in outcome) return succeeded(outcome.result);
    // Keeps the input and the plan, because settling the request plans anew from the one and
    // compares with the other. A question keeps neither.
    if ("plan" in outcome) return { toolCallId, toolName, input, request: approval(outcome.plan), plan: outcome.plan };
    return { toolCallId, toolName, request: question(outcome.question) };
  } catch (error) {
    // An abort is thrown on to the caller, not reported as a failed tool.
    context.signal.throwIfAborted();
    return failed(error);
  }
}

const APPROVE = "approve";

const approval = ({ prompt }: Plan): AgentInputRequest => ({
  requestId: randomUUID(),
  prompt,
  options: [
    { id: APPROVE, label: "Approve" },
    { id: "deny", label: "Deny", style: "danger" },
  ],
  allowFreeform: false,
  display: "approval",
});

/**
 * A question has no plan, so no answer to it counts as approval, whatever its option id.
 */
export const approves = ({ plan }: OpenRequest, { optionId }: AgentInputResponse): boolean =>
  plan !== undefined && optionId === APPROVE;

/**
 * Ids come from the position: "Yes" and "No" become `option-0` and `option-1`. Without options
 * only free text is left.
 */
const question = ({ prompt, options }: Question): AgentInputRequest => ({
  requestId: randomUUID(),
  prompt,
  options: options.map((label, index) => ({ id: `option-${index}`, label })),
  allowFreeform: true,
  display: options.length > 0 ? "options" : "text",
});

/** The words of an answer; refuses options that weren't offered. */
export function answerTo({ request }: OpenRequest, { optionId, text = "" }: AgentInputResponse): string {
  const option = request.options?.find(({ id }) => id === optionId);
  if (option) return option.label;
  // An option id that matched nothing is refused even where free text is allowed, and an approval
  // takes no free text at all.
  if (!request.allowFreeform || optionId !== undefined)
    throw new AgentRefusal(400, "invalid_answer", "Choose one of the answers.");
  return readText(text).trim();
}

/**
 * Blank text is refused, but the text is returned untrimmed; a caller that wants it trimmed does
 * so itself.
 */
export function readText(text: string): string {
  if (!text.trim()) throw new AgentRefusal(400, "empty", "Write a message first.");
  if (getMessageLength(text) > LONGEST_MESSAGE)
    throw new AgentRefusal(400, "too_long", `Use at most ${LONGEST_MESSAGE.toLocaleString(LOCALE)} characters.`);
  return text;
}

/**
 * Consent covers what was shown. If a colleague has changed the loan since, nothing runs and the member is asked anew.
 */
async function planNow({ toolName, input, plan }: OpenRequest, context: ToolContext): Promise<Plan | undefined> {
  const tool = input && tools.get(toolName);
  // Without a stored input or a known tool there is nothing to plan anew, so the stored plan
  // stands.
  if (!tool || !plan) return plan;
  const outcome = await tool.begin(input, context);
  // The prompt is what the member saw, so an equal prompt means the same consent. The fresh plan
  // is returned, and its writes are the ones that run.
  if ("plan" in outcome && outcome.plan.prompt === plan.prompt) return outcome.plan;
  throw new ToolError("Nothing was changed: this is no longer as it was when you were asked.");
}

/** Runs exactly what was shown to the member. */
export async function settleRequest(
  open: OpenRequest,
  { optionId, answer }: { optionId: string | undefined; answer: string },
  { backend, signal }: { backend: () => ConvexHttpClient; signal: AbortSignal },
): Promise<Result> {
  // No plan means this was a question, and the answer itself is the output.
  if (!open.plan) return succeeded({ answer });
  if (optionId !== APPROVE) return { told: { denied: true }, heard: { error: "The member denied this." } };
  const done: string[] = [];
  try {
    const plan = (await planNow(open, { backend: backend(), signal })) ?? open.plan;
    // One after the other, and the first failure stops the rest. The backend is asked for before
    // each write, so a long plan can go on with a newer client.
    for (const write of plan.writes) {
      await carryOut(write, backend());
      if (write.told) done.push(write.told);
    }
    return succeeded(plan.result);
  } catch (error) {
    // What went through before the failure is named, so that it isn't taken for undone: after
    // writes told as "A" and "B", the sentence ends in "Already changed: A, B."
    return failed(
      done.length === 0 ? error : new ToolError(`${sentenceOf(error)} Already changed: ${done.join(", ")}.`),
    );
  }
}
