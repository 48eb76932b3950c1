import type { ModelMessage } from "@velto/ai/model";
import { withoutThoughts } from "@velto/ai/thoughts";
import type { Conversation } from "./conversation";
import { SUMMARY_INSTRUCTIONS } from "./instructions";
import { chooseModel } from "./member";
import { whole } from "./storable";

const LONGEST_SUMMARY = 20_000;

/** Why work is broken off that the next start goes on with. */
export const SERVICE_STOPS = "The service stops.";

/** Models expect the two sides to take turns. */
const asMessages = (summary: string): ModelMessage[] => [
  { role: "user", text: `What we have talked about so far:\n\n${summary}` },
  { role: "assistant", text: "Thank you. I'll go on from there.", calls: [] },
];

export function hasMoreThanSummary({ context: { messages, compactions } }: Conversation): boolean {
  return messages.length > (compactions > 0 ? asMessages("").length : 0);
}

/** In the midst of a turn the model needs its question and what it found last, word for word. */
export function openQuestion(messages: ModelMessage[]): ModelMessage[] {
  const question = messages.findLastIndex(({ role }) => role === "user");
  const latest = messages.findLastIndex(({ role }) => role === "assistant");
  if (question < 0 || latest === messages.length - 1) return [];
  return latest > question ? [messages[question]!, ...messages.slice(latest)] : messages.slice(question);
}

/** Sums up what was said as soon as it is more than the model can read at once. */
export async function makeRoom(conversation: Conversation, signal: AbortSignal): Promise<void> {
  const { messages } = conversation.context;
  if (sizeOf(messages) <= conversation.room) return;
  const open = openQuestion(messages);
  const found = open.filter(({ role }) => role === "tool").length;
  const longest = Math.floor(conversation.room / 2 / Math.max(found, 1));
  await sumUp(
    conversation,
    open.map((message) =>
      message.role === "tool" && message.output.length > longest
        ? { ...message, output: whole(`${message.output.slice(0, longest)}… (The rest is too long to read at once.)`) }
        : message,
    ),
    signal,
  );
}

export const sizeOf = (messages: ModelMessage[]): number => JSON.stringify(messages).length;

/** Puts a summary in the place of what was said; `kept` stays as it is. */
export async function sumUp(conversation: Conversation, kept: ModelMessage[], signal: AbortSignal): Promise<void> {
  const { latest, turn, compactions } = conversation.context;
  const compacting = {
    sessionId: conversation.id,
    turnId: turn?.turnId ?? latest?.turnId ?? "",
    stepIndex: turn?.stepIndex ?? 0,
    modelId: turn?.modelId ?? "",
    sequence: compactions + 1,
  };
  conversation.wantsSummary = false;
  conversation.context = { ...conversation.context, compacting };
  conversation.log.add({ type: "compaction.requested", data: compacting });
  conversation.keep("running");
  await finishSummary(conversation, kept, signal);
}

/** Also for a summary that a restart has interrupted. */
export async function finishSummary(
  conversation: Conversation,
  kept: ModelMessage[],
  signal: AbortSignal,
): Promise<void> {
  const { compacting, messages } = conversation.context;
  if (!compacting) return;
  const transcript = whole(transcriptOf(messages).slice(-conversation.room / 2));
  const longest = Math.min(LONGEST_SUMMARY, Math.floor(conversation.room / 5));
  // A rough memory is better than a chat that can't go on, or a summary that never ends for the member who stopped it.
  const summary = await ask(conversation, transcript, signal).catch(() => transcript);
  if (signal.reason === SERVICE_STOPS) signal.throwIfAborted();
  const { compacting: _done, ...context } = conversation.context;
  conversation.context = {
    ...context,
    messages: [...asMessages(whole(summary.slice(-longest))), ...kept],
    compactions: compacting.sequence,
  };
  conversation.log.add({ type: "compaction.completed", data: compacting });
  conversation.keep(context.turn ? "running" : "idle");
  signal.throwIfAborted();
}

async function ask(conversation: Conversation, transcript: string, signal: AbortSignal): Promise<string> {
  const { model } = await chooseModel(conversation.backend(), { modelId: conversation.context.turn?.modelId });
  const messages: ModelMessage[] = [{ role: "user", text: transcript }];
  let summary = "";
  for await (const piece of model.connect().answer({ instructions: SUMMARY_INSTRUCTIONS, messages, signal })) {
    if (piece.type === "text") summary += piece.text;
    // Otherwise "I can't help with that." would be all that is left of the conversation.
    if (piece.type === "cut") throw new Error(`The model didn't finish its summary (${piece.by}).`);
  }
  summary = withoutThoughts(summary);
  if (!summary.trim()) throw new Error("The model gave no summary.");
  return summary;
}

const transcriptOf = (messages: ModelMessage[]): string => messages.map(lineOf).join("\n\n");

function lineOf(message: ModelMessage): string {
  switch (message.role) {
    case "user":
      return `Member: ${message.text}`;
    case "assistant":
      return `Agent: ${[message.text, ...message.calls.map(({ name, input }) => `${name} ${JSON.stringify(input)}`)].join("\n")}`;
    case "tool":
      return `${message.name} found: ${message.output.slice(0, 500)}`;
    default:
      return message satisfies never;
  }
}
