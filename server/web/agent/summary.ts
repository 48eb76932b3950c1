import { type ModelMessage, TooMuchToRead } from "@velto/ai/model";
import { splitSetting, withSetting } from "@velto/ai/message-setting";
import { withoutThoughts } from "@velto/ai/thoughts";
import type { Conversation } from "./conversation";
import { SUMMARY_INSTRUCTIONS } from "./instructions";
import { chooseModel } from "./member";
import { TurnFailure } from "./refusal";
import { whole } from "./storable";

const LONGEST_SUMMARY = 20_000;
/** A turn that needs more of them reads the same things again and again. */
const MOST_SUMMARIES = 10;
export const TOO_MUCH = "That is more than this model can read at once. Ask for fewer loans.";

/** Why work is broken off that the next start goes on with. */
export const SERVICE_STOPS = "The service stops.";

const BEGINNING = "What we have talked about so far:";

/** Models expect the two sides to take turns. `sentAt` is the time of the latest message in it. */
const asMessages = (summary: string, sentAt?: string): ModelMessage[] => [
  { role: "user", text: withSetting(`${BEGINNING}\n\n${summary}`, { sentAt }) },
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
  if ((conversation.context.turn?.summaries ?? 0) >= MOST_SUMMARIES) throw new TurnFailure(TOO_MUCH);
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
  if (turn) conversation.changeTurn({ summaries: (turn.summaries ?? 0) + 1 });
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
  const longest = Math.min(LONGEST_SUMMARY, Math.floor(conversation.room / 5));
  // A rough memory is better than a chat that can't go on, or a summary that never ends for the member who stopped it.
  const summary = await ask(conversation, transcriptOf(messages, conversation.room), signal)
    .catch((error: unknown) => {
      if (!(error instanceof TooMuchToRead)) throw error;
      return ask(conversation, transcriptOf(messages, conversation.room / 3), signal);
    })
    .catch(() => transcriptOf(messages, longest));
  if (signal.reason === SERVICE_STOPS) signal.throwIfAborted();
  const sentAt = messages
    .flatMap((each) => (each.role === "user" ? (splitSetting(each.text).sentAt ?? []) : []))
    .at(-1);
  const { compacting: _done, ...context } = conversation.context;
  conversation.context = {
    ...context,
    messages: [...asMessages(shortened(summary, longest), sentAt), ...kept],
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

/** Leaves out the middle of a text that is too long. */
const shortened = (text: string, longest: number): string =>
  text.length <= longest ? text : whole(`${text.slice(0, longest / 2)} … ${text.slice(-longest / 2)}`);

/** The length up to which each text keeps all of it, so that together they fit into the room. */
function fittingLength(texts: readonly string[], room: number): number {
  let left = room;
  for (const [place, { length }] of texts.toSorted((one, other) => one.length - other.length).entries()) {
    const share = left / (texts.length - place);
    if (length > share) return Math.floor(share);
    left -= length;
  }
  return Infinity;
}

/** What was said, in so many characters: long messages lose their middle, and an earlier summary comes first. */
function transcriptOf(messages: ModelMessage[], room: number): string {
  const [first = "", ...others] = messages.map(lineOf);
  const isSummary = first.startsWith(`Member: ${BEGINNING}`);
  const beginning = isSummary ? shortened(first, room / 2) : "";
  const lines = isSummary ? others : [first, ...others];
  const longest = fittingLength(lines, room - beginning.length);
  return [beginning, ...lines.map((line) => shortened(line, longest))].filter(Boolean).join("\n\n");
}

function lineOf(message: ModelMessage): string {
  switch (message.role) {
    case "user":
      return `Member: ${message.text}`;
    case "assistant":
      return `Agent: ${[message.text, ...message.calls.map(({ name, input }) => `${name} ${JSON.stringify(input)}`)].join("\n")}`;
    case "tool":
      return `${message.name} found: ${message.output}`;
    default:
      return message satisfies never;
  }
}
