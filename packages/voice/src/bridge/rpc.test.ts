/*
 * Tests the request and response layer alone, on a wire whose both directions the test holds. The
 * helper collects what was sent and delivers messages by hand, and fake timers let time limits
 * pass without waiting. The cases cover matching answers, giving up, answering requests and a wire
 * that fails.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRpc, type RpcOptions, type Transport } from "./rpc";

/** One end on a wire that the test holds. */
function end(options: RpcOptions = {}, send: (message: unknown) => void = () => undefined) {
  const sent: { id: string; kind: string; body: unknown; error?: string }[] = [];
  let receive = (_message: unknown) => undefined as void;
  const transport: Transport = {
    send: (message) => {
      // Runs before the message is recorded, so a send that throws leaves nothing in the list.
      send(message);
      sent.push(message as (typeof sent)[number]);
    },
    listen: (listener) => {
      receive = listener;
      return () => undefined;
    },
    close: () => undefined,
  };
  // The wrapper reads the variable at each call and so reaches the listener that was set through
  // listen.
  return { rpc: createRpc(transport, options), sent, receive: (message: unknown) => receive(message) };
}

const bridge = "velto-voice-v1";
const sentence = (error: Error) => error.message;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("joins answers to their questions, whatever their order", async () => {
  const { rpc, sent, receive } = end();
  const [one, two, three] = [rpc.request(1), rpc.request(2), rpc.request(3)];
  const answer = (index: number, reply: object) =>
    receive({ bridge, kind: "response", id: sent[index]!.id, body: null, ...reply });
  answer(2, { error: "No." });
  // An empty error text still counts as success, and the second answer to the same id must change
  // nothing.
  answer(1, { body: "second", error: "" });
  answer(1, { body: "again" });
  // Uses the right id under another mark; the first request must still get "first" afterwards.
  receive({ bridge: "other", kind: "response", id: sent[0]!.id, body: "forged" });
  answer(0, { body: "first" });
  expect([await one, await two]).toEqual(["first", "second"]);
  await expect(three).rejects.toThrow("No.");
});

test("gives up after its time, and at once when the other side is gone", async () => {
  const onDisconnected = vi.fn();
  const { rpc } = end({ onDisconnected });
  // The catch is attached at once, because the rejection happens while the timers advance, before
  // the result is awaited.
  const late = rpc.request(1, 5000).catch(sentence);
  await vi.advanceTimersByTimeAsync(5000);
  expect(await late).toBe("The voice bridge took too long to respond.");
  const waiting = rpc.request(2).catch(sentence);
  rpc.close();
  // The second close must not report again: onDisconnected is expected once.
  rpc.close();
  expect(await waiting).toBe("The voice bridge is disconnected.");
  await expect(rpc.request(3)).rejects.toThrow("The voice bridge is disconnected.");
  expect(onDisconnected).toHaveBeenCalledOnce();
});

test("answers with a failure's sentence, and not at all once closed", async () => {
  const onRequest = async (body: unknown) => {
    if (body === "fail") throw new Error("It failed.");
    return body;
  };
  const { rpc, sent, receive } = end({ onRequest });
  for (const body of ["fail", "echo"]) receive({ bridge, kind: "request", id: body, body });
  await vi.runAllTimersAsync();
  expect(sent.map(({ id, body, error }) => [id, body, error])).toEqual([
    ["fail", null, "It failed."],
    ["echo", "echo", undefined],
  ]);
  // The handler is asynchronous, so its answer would come after the close; the count must stay at
  // two.
  receive({ bridge, kind: "request", id: "late", body: "late" });
  rpc.close();
  await vi.runAllTimersAsync();
  expect(sent).toHaveLength(2);
});

test("a wire that refuses to send is closed", async () => {
  const { rpc } = end({}, () => {
    throw new Error("Broken.");
  });
  // The first caller gets the wire's own error, the next one the sentence for a closed bridge.
  await expect(rpc.request(1)).rejects.toThrow("Broken.");
  await expect(rpc.request(2)).rejects.toThrow("The voice bridge is disconnected.");
});
