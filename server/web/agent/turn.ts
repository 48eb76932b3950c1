import type { AgentInputResponse } from "@velto/agent-chat/events";
import type { ModelCall } from "@velto/ai/model";
import { answerTo, beginCall, type Result, settleRequest } from "./calls";
import type { Conversation } from "./conversation";
import { instructions } from "./instructions";
import { type Choice, chooseModel } from "./member";
import { AgentRefusal, TurnFailure } from "./refusal";
import { Speech } from "./speech";
import type { OpenRequest } from "./store";
import { sumUp } from "./summary";
import { tools } from "./tools/tools";

const MOST_STEPS = 30;
/** Of what the model can read at once. Beyond it, what was said is summed up. */
const FULL = 0.8;
const LONGEST_CONTEXT = 400_000;

/** Goes on until the model has answered, or the member has to. */
export async function runSteps(conversation: Conversation, signal: AbortSignal): Promise<void> {
  for (;;) {
    const { turnId, stepIndex, modelId, reasoning } = conversation.turn;
    if (stepIndex >= MOST_STEPS) throw new TurnFailure(`The agent came to no end within ${MOST_STEPS} steps.`);
    conversation.log.add({ type: "step.started", data: { turnId, stepIndex } });
    const choice = await chooseModel(conversation.backend(), { modelId, reasoning });
    const calls = await listen(conversation, choice, signal);
    const requests = calls.length > 0 ? await act(conversation, calls, signal) : [];
    if (requests.length > 0) {
      conversation.changeTurn({ requests });
      return conversation.keep("waiting");
    }
    await endStep(conversation, signal);
    if (calls.length === 0) return conversation.endTurn("completed");
  }
}

async function listen(conversation: Conversation, choice: Choice, signal: AbortSignal): Promise<ModelCall[]> {
  const { messages } = conversation.context;
  const speech = new Speech(conversation.log, conversation.turn.turnId, conversation.turn.stepIndex);
  const request = {
    instructions: instructions(new Date()),
    messages,
    tools: [...tools.values()].map(({ model }) => model),
    reasoning: choice.reasoning,
    signal,
  };
  try {
    await speech.follow(choice.model.connect(), request);
  } catch (error) {
    if (speech.text) conversation.remember({ role: "assistant", text: speech.text, calls: [] });
    signal.throwIfAborted();
    console.error("The AI model failed:", error instanceof Error ? error.message : error);
    throw new TurnFailure("The AI model didn't answer. Try again.");
  }
  const { text, calls, fill } = speech;
  if (!text.trim() && calls.length === 0) throw new TurnFailure("The AI model gave no answer. Try again.");
  conversation.remember({ role: "assistant", text, calls });
  if (fill > FULL) conversation.wantsSummary = true;
  return calls;
}

async function act(conversation: Conversation, calls: ModelCall[], signal: AbortSignal): Promise<OpenRequest[]> {
  const { turnId } = conversation.turn;
  const told = calls.map(({ id, name, input }) => ({ toolCallId: id, toolName: name, input: input ?? {} }));
  conversation.log.add({ type: "actions.requested", data: { turnId, messageId: turnId, calls: told } });
  const requests: OpenRequest[] = [];
  for (const call of calls) {
    const begun = await beginCall(call, { backend: conversation.backend(), signal });
    signal.throwIfAborted();
    if ("heard" in begun) settle(conversation, { toolCallId: call.id, toolName: call.name }, begun);
    else {
      requests.push(begun);
      const { toolCallId, request } = begun;
      conversation.log.add({ type: "input.requested", data: { turnId, toolCallId, request } });
    }
  }
  return requests;
}

function settle(
  conversation: Conversation,
  { toolCallId, toolName }: Pick<OpenRequest, "toolCallId" | "toolName">,
  { told, heard }: Result,
): void {
  const { turnId } = conversation.turn;
  conversation.log.add({ type: "action.result", data: { turnId, toolCallId, ...told } });
  conversation.remember({ role: "tool", callId: toolCallId, name: toolName, output: JSON.stringify(heard) });
}

async function endStep(conversation: Conversation, signal: AbortSignal): Promise<void> {
  const { turnId, stepIndex } = conversation.turn;
  conversation.log.add({ type: "step.completed", data: { turnId, stepIndex } });
  const { messages } = conversation.context;
  if (conversation.wantsSummary || JSON.stringify(messages).length > LONGEST_CONTEXT) {
    const question = messages.findLast(({ role }) => role === "user");
    const latest = messages.findLastIndex(({ role }) => role === "assistant");
    // In the midst of a turn the model needs its question and what it found last, word for word.
    const isAnswered = latest === messages.length - 1;
    await sumUp(conversation, isAnswered || !question ? [] : [question, ...messages.slice(latest)], signal);
  }
  conversation.changeTurn({ stepIndex: stepIndex + 1 });
  conversation.keep("running");
}

/** Takes the member's answer and gives the work that follows from it. */
export function takeAnswer(
  conversation: Conversation,
  response: AgentInputResponse,
): (signal: AbortSignal) => Promise<void> {
  const { requests, turnId } = conversation.context.turn ?? { requests: [], turnId: "" };
  const open = requests.find(({ request }) => request.requestId === response.requestId);
  if (!open) throw new AgentRefusal(409, "answered", "This has been answered already.");
  const given = { optionId: response.optionId, answer: answerTo(open, response) };
  conversation.changeTurn({ requests: requests.filter((each) => each !== open) });
  conversation.log.add({ type: "input.answered", data: { turnId, toolCallId: open.toolCallId, response } });
  conversation.keep("running");
  return async (signal) => {
    // Once it is stored as answered, no restart can run it a second time.
    await conversation.log.stored();
    settle(conversation, open, await settleRequest(open, given, () => conversation.backend()));
    signal.throwIfAborted();
    if (conversation.turn.requests.length > 0) return conversation.keep("waiting");
    await endStep(conversation, signal);
    return runSteps(conversation, signal);
  };
}
