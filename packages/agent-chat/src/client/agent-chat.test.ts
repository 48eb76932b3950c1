import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { AgentChatEvent, AgentHappening } from "../events";
import { messageText } from "../messages";
import { toolLabelMessageReducer } from "../transcript-reducer";
import { AgentChat, type AgentChatOptions } from "./agent-chat";
import { Client } from "./client";
import { Service } from "./service.support";

let service: Service;
beforeEach(() => {
  service = new Service();
  vi.stubGlobal("fetch", service.fetch);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function open(
  options: Partial<AgentChatOptions<ReturnType<ReturnType<typeof toolLabelMessageReducer>["initial"]>>> = {},
) {
  const chat = new AgentChat({ host: "velto://api", reducer: toolLabelMessageReducer(), ...options });
  return { chat, leave: chat.connect() };
}
const texts = ({ chat }: ReturnType<typeof open>) => chat.getState().data.messages.map(messageText);

const turn = { turnId: "t" };
const started: AgentHappening[] = [
  { type: "turn.started", data: turn },
  { type: "message.received", data: { ...turn, messageId: "m", clientMessageId: "?", text: "Hi" } },
];
const piece = (text: string): AgentHappening => ({
  type: "text.delta",
  data: { ...turn, messageId: "t", partIndex: 0, text },
});
const ended: AgentHappening = { type: "turn.completed", data: turn };

test("a message shows at once, its answer as it comes, and a new page goes on where the old one was", async () => {
  const heard: AgentChatEvent[] = [];
  const onFinish = vi.fn();
  const first = open({ onEvent: (event) => heard.push(event), onFinish });
  const sending = first.chat.send("Hi");
  expect([texts(first), first.chat.getState().status]).toEqual([["Hi"], "submitted"]);
  await sending;
  service.tell(started[0]!, piece("One "));
  await expect.poll(() => texts(first).at(-1)).toBe("One ");
  expect(first.chat.getState().status).toBe("streaming");
  first.leave();
  service.tell(piece("two "));

  const session = first.chat.getState().session!;
  const second = open({ resume: true, initialSession: session, initialEvents: heard, onFinish });
  await expect.poll(() => texts(second).at(-1)).toBe("One two ");
  // A token has run out: the stream ends and is taken up again.
  service.endStream();
  await expect.poll(() => service.asked.at(-1)).toBe("GET /s/stream?startIndex=3");
  service.tell(piece("three"), ended);
  await expect.poll(() => second.chat.getState().status).toBe("ready");
  expect(texts(second).at(-1)).toBe("One two three");
  expect(onFinish.mock.calls).toEqual([[{ session }]]);
  service.endStream();
  second.leave();
});

test("an answer that comes while the line is dead is fetched on a new one", async () => {
  vi.useFakeTimers();
  const page = open();
  await page.chat.send("Hi");
  service.tell(...started, piece("Let me see. "));
  await vi.advanceTimersByTimeAsync(30_000);
  expect(texts(page).at(-1)).toBe("Let me see. ");
  service.isLineDead = true;
  service.tell(piece("Done."), ended);
  await vi.advanceTimersByTimeAsync(20_000);
  expect([texts(page).at(-1), page.chat.getState().status]).toEqual(["Let me see. Done.", "ready"]);
  page.leave();
});

test("a message whose answer got lost is sent again as the same one; a refused one goes back", async () => {
  const onError = vi.fn();
  const page = open({ initialSession: { sessionId: "s" }, onError });
  service.next.push(new TypeError("The network is away."));
  await page.chat.send("Hi");
  expect(service.asked.filter((each) => each === "POST /s")).toHaveLength(2);
  service.tell(...started, ended);
  await expect.poll(() => page.chat.getState().status).toBe("ready");

  service.next.push(Response.json({ error: { message: "Use at most 8,000 characters." } }, { status: 400 }));
  await expect(page.chat.send("Long")).rejects.toThrow("8,000");
  expect(texts(page)).not.toContain("Long");
  expect(onError).toHaveBeenCalledOnce();
  page.leave();
});

test("a turn may be over before the page hears that its message has arrived", async () => {
  const page = open();
  await page.chat.send("Hi");
  service.tell(...started, ended);
  await expect.poll(() => page.chat.getState().status).toBe("ready");

  let confirm: (answer: Response) => void = () => undefined;
  service.next.push(new Promise((resolve) => (confirm = resolve)));
  const sending = page.chat.send("Again");
  const stopping = page.chat.stop();
  const next = { turnId: "t2" };
  service.tell(
    { type: "turn.started", data: next },
    { type: "text.delta", data: { ...next, messageId: "t2", partIndex: 0, text: "Yes" } },
    { type: "turn.completed", data: next },
  );
  await expect.poll(() => texts(page).at(-1)).toBe("Yes");
  // The message hasn't reached the agent yet, so there is no turn to stop.
  expect(service.asked).not.toContain("POST /s/cancel");
  confirm(Response.json(next));
  await Promise.all([sending, stopping]);
  expect(service.asked).toContain("POST /s/cancel");
  expect(page.chat.getState().status).toBe("ready");
  service.endStream();
  page.leave();
});

test("a chat whose session is gone begins a new one", async () => {
  const onSessionChange = vi.fn();
  service.next.push(Response.json({}, { status: 404 }));
  const page = open({ resume: true, initialSession: { sessionId: "old" }, onSessionChange });
  expect(page.chat.getState().status).toBe("resuming");
  await expect.poll(() => page.chat.getState().status).toBe("ready");
  await page.chat.send("Hi");
  expect(onSessionChange.mock.calls).toEqual([[undefined], [{ sessionId: "s" }]]);
  page.leave();
});

test("a compaction that is asked for by itself is followed", async () => {
  const page = open({ initialSession: { sessionId: "s" } });
  await new Client({ host: "velto://api" }).sessions.attach("s").compact();
  await expect.poll(() => service.asked).toEqual(["POST /s/compact", "GET /s/stream?startIndex=0"]);
  page.leave();
});

test("a chat that stands on the screen twice is the same in both places", async () => {
  const [one, other] = [open({ initialSession: { sessionId: "s" } }), open({ initialSession: { sessionId: "s" } })];
  await one.chat.send("Hi");
  service.tell(...started, piece("Yes"), ended);
  await expect.poll(() => texts(other)).toEqual(["Hi", "Yes"]);
  service.endStream();
  one.leave();
  other.leave();
});
