import type { LanguageModel, ModelMessage, ModelPiece } from "../model";
import { readTextOrder } from "../write-text";
import { recap, turnOf } from "./conversation";
import { answerBorrower, judgeText, readBorrower } from "./read-borrower";
import { replyTo } from "./rules";
import { writeMessage } from "./write-message";

/** Plays a language model where none is connected: rules on the member's words, with real tools. `pace` is in milliseconds. */
export const standIn = (pace: number): LanguageModel => ({
  async *answer({ instructions, messages, tools, signal }) {
    const wait = () => pause(pace, signal);
    if (!tools) {
      const words = lastWords(messages);
      const order = readTextOrder(words);
      yield* speak("text", order ? writeOrder(order) : recap(words), wait);
      return;
    }
    const { reasoning = "", text = "", calls = [], fill = 0.1 } = replyTo(turnOf(messages, instructions));
    yield* speak("reasoning", reasoning, wait);
    yield* speak("text", text, wait);
    // Unlike any other of this conversation.
    for (const [index, { name, input }] of calls.entries())
      yield { type: "call", call: { id: `call_${messages.length}_${index}`, name, input } };
    yield { type: "fill", share: fill };
  },
});

/** Whatever else is asked for is a text in the officer's name. */
const ORDERS: Record<string, typeof writeMessage> = {
  "Say what the borrower's words mean": readBorrower,
  "Answer the borrower's message": answerBorrower,
  "Say what each sentence of this text says": judgeText,
};
const writeOrder = (order: Parameters<typeof writeMessage>[0]) => (ORDERS[order.prompt] ?? writeMessage)(order);

const lastWords = (messages: ModelMessage[]): string =>
  messages.findLast((message) => message.role === "user")?.text ?? "";

async function* speak(type: "text" | "reasoning", text: string, wait: () => Promise<void>): AsyncGenerator<ModelPiece> {
  for (const word of text.match(/\s*\S+\s*$|\s*\S+/g) ?? []) {
    await wait();
    yield { type, text: word };
  }
}

async function pause(pace: number, signal: AbortSignal | undefined): Promise<void> {
  signal?.throwIfAborted();
  if (pace > 0) await new Promise((done) => setTimeout(done, pace));
}
