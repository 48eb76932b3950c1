/*
 * Checks the transcript reducer by playing short event lists through it and looking at the
 * messages that result. Small builders make the events, `play` folds them from an initial or given
 * state, and `shown` reduces the outcome to ids and compaction states. Besides content, the tests
 * check object identity, since untouched messages must stay the same objects.
 */
import { expect, test, vi } from "vitest";
import type { AgentChatEvent, AgentHappening, Compaction } from "./events";
import type { AgentToolPart } from "./messages";
import { toolLabelMessageReducer } from "./transcript-reducer";

/**
 * Shared by all tests in this file, so events get distinct ids unless a test sets one: the first
 * has index 0 and id "s:1".
 */
let index = 0;
/**
 * `meta` is spread last, so a test can replace the id or add delivery ids.
 */
const event = (happening: AgentHappening, meta: AgentChatEvent["meta"] = {}): AgentChatEvent => ({
  ...happening,
  index: index++,
  meta: { id: `s:${index}`, at: "2026-01-05T10:00:00.000Z", ...meta },
});
const turnId = "t1";
/**
 * The client id is "local " and the message id, which lets `received("a")` confirm a message
 * submitted as "local a".
 */
const received = (id: string, text = id) =>
  event({ type: "message.received", data: { turnId, messageId: id, clientMessageId: `local ${id}`, text } });
/**
 * The turn's id is also the message's id, and the part index is fixed, so repeated calls for one
 * turn extend the same text.
 */
const said = (text: string, turn = turnId) =>
  event({ type: "text.delta", data: { turnId: turn, messageId: turn, partIndex: 0, text } });
/**
 * Requests and completions share this data and match in every field; only their `meta` can tell
 * them apart.
 */
const compaction: Compaction = { sessionId: "s", turnId, stepIndex: 0, modelId: "m", sequence: 1 };
const requested = (meta?: AgentChatEvent["meta"]) => event({ type: "compaction.requested", data: compaction }, meta);
const completed = (meta?: AgentChatEvent["meta"]) => event({ type: "compaction.completed", data: compaction }, meta);

const reducer = toolLabelMessageReducer();
const play = (events: Parameters<typeof reducer.reduce>[1][], start = reducer.initial()) =>
  events.reduce(reducer.reduce, start);
/**
 * Notices appear as "compacting" or "compacted", other messages by id, so one array shows both
 * order and state.
 */
const shown = ({ messages }: ReturnType<typeof play>) =>
  messages.map(({ role, metadata, id }) => (role === "system" ? metadata!.compaction!.state : id));

test("a message keeps its place when the agent confirms it, and goes when it never arrived", () => {
  const submitted = play([{ type: "message.submitted", data: { clientMessageId: "local a", text: "Hi" } }]);
  expect(submitted.messages).toMatchObject([{ id: "local a", metadata: { optimistic: true, status: "submitted" } }]);
  // The confirmed message takes the id "a" in place of "local a" and still stands before the
  // answer.
  expect(shown(play([received("a"), said("Yes")], submitted))).toEqual(["a", turnId]);
  expect(play([{ type: "message.withdrawn", data: { clientMessageId: "local a" } }], submitted).messages).toEqual([]);
});

test("what an event doesn't touch stays the same", () => {
  const before = play([received("a"), said("One", "t0"), said("Two")]);
  const after = play([said(" more")], before);
  // The messages are "a", "t0" and "t1"; the added text belongs to "t1", so only the third is a
  // new object.
  expect(after.messages.map((message, place) => message === before.messages[place])).toEqual([true, true, false]);
  // An event that changes nothing visible must return the very same state.
  expect(play([event({ type: "step.completed", data: { turnId, stepIndex: 0 } })], after)).toBe(after);
});

test.each<[string, () => AgentChatEvent[], string[]]>([
  ["is one notice from request to completion", () => [requested(), completed()], ["compacted"]],
  ["counts once however often it is told", () => [requested({ id: "r" }), requested({ id: "r" })], ["compacting"]],
  ["needs no request", () => [completed()], ["compacted"]],
  [
    "is another one when nothing was delivered together",
    () => [requested({ deliveryIds: ["a"] }), completed({ deliveryIds: ["b"] })],
    ["compacting", "compacted"],
  ],
  ["completes the later of two", () => [requested(), requested(), completed()], ["compacting", "compacted"]],
])("a compaction %s", (_, events, states) => {
  const data = play([received("a"), ...events(), received("b")]);
  expect(shown(data)).toEqual(["a", ...states, "b"]);
  // A transcript that was stored and read back continues in the same way.
  const copy = JSON.parse(JSON.stringify(data)) as typeof data;
  // The JSON copy has lost the state kept under a symbol, so the reducer starts again from the
  // messages alone. The notices must still keep their places.
  expect(shown(play([received("c")], copy))).toEqual(["a", ...states, "b", "c"]);
});

test("a tool call keeps its label, and the nearest word for it counts", () => {
  const calls = [{ toolCallId: "c", toolName: "get_loan", input: {} }];
  const asked = event({
    type: "actions.requested",
    data: { turnId, messageId: turnId, calls, presentation: { c: { label: "Reading" } } },
  });
  const result = event({ type: "action.result", data: { turnId, toolCallId: "c", output: {} } });
  const labelOf = (own: typeof reducer) => {
    const { messages } = [asked, result].reduce(own.reduce, own.initial());
    return messages[0]!.parts.find((part): part is AgentToolPart => part.type === "dynamic-tool")?.label;
  };
  // The result event brings no label, so the one given with the request has to survive.
  expect(labelOf(reducer)).toBe("Reading");
  // The reducer's own `label` goes before the one the event offers, and is asked again once the
  // call has its output.
  expect(labelOf(toolLabelMessageReducer({ label: ({ state }) => state }))).toBe("output-available");
});

test("a labelled call isn't labelled again for what happens elsewhere", () => {
  const calls = ["a", "b"].map((toolCallId) => ({ toolCallId, toolName: "x", input: {} }));
  const label = vi.fn(({ state }: AgentToolPart) => state);
  const own = toolLabelMessageReducer({ label });
  const before = own.reduce(
    own.initial(),
    event({ type: "actions.requested", data: { turnId, messageId: turnId, calls } }),
  );
  const other = own.reduce(before, said("Well", "t2"));
  // Text in another turn leaves this message the same object, so its calls aren't looked at again.
  expect(other.messages[0]).toBe(before.messages[0]);
  const result = event({ type: "action.result", data: { turnId, toolCallId: "b", output: {} } });
  const { messages } = own.reduce(other, result);
  expect(messages[0]!.parts).toMatchObject([{ label: "input-available" }, { label: "output-available" }]);
  // Two calls are labelled at the request, and only "b" again after its result: 2 + 1 = 3.
  expect(label).toHaveBeenCalledTimes(3);
});

test("a turn that ends leaves nothing running, and says why it failed", () => {
  const calls = ["a", "b"].map((toolCallId) => ({ toolCallId, toolName: "x", input: {} }));
  // Only "a" gets this request, so the turn's failure ends it as denied, while "b", which was
  // merely running, ends as an error.
  const request = { requestId: "r", prompt: "Sure?", display: "approval" };
  const { messages } = play([
    said("Well"),
    event({ type: "actions.requested", data: { turnId, messageId: turnId, calls } }),
    event({ type: "input.requested", data: { turnId, toolCallId: "a", request } }),
    event({ type: "turn.failed", data: { turnId, message: "It broke." } }),
  ]);
  expect(messages[0]!.parts).toMatchObject([
    { text: "Well", state: "done" },
    { toolCallId: "a", state: "output-denied" },
    { toolCallId: "b", state: "output-error" },
    { text: "It broke." },
  ]);
});
