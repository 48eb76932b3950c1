import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type ChatEventBatch, createRynChatPersistence } from "./chat-persistence";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function queue(options: { initialSession?: object; initialEventCount?: number } = {}) {
  const written: string[] = [];
  const state = { fails: false, errors: 0, saved: 0 };
  const persist = async ({ events, sessionJson, settleTurn }: ChatEventBatch) => {
    if (state.fails) throw new Error("away");
    const places = events.map(({ eventIndex }) => eventIndex);
    written.push([`${places[0]}-${places.at(-1)}`, sessionJson, settleTurn && "end"].filter(Boolean).join(" "));
  };
  const chat = createRynChatPersistence({
    initialEventCount: 0,
    initialSession: undefined,
    ...options,
    persist,
    onError: () => (state.errors += 1),
    onSaved: () => (state.saved += 1),
  });
  return { chat, written, state };
}
const add = ({ chat }: ReturnType<typeof queue>, count: number, text = "") => {
  for (let index = 0; index < count; index++) chat.append({ text });
};

test("a burst leaves as soon as it is large, and the rest after a moment", async () => {
  const one = queue({ initialEventCount: 120 });
  add(one, 65);
  await vi.advanceTimersByTimeAsync(0);
  expect(one.written).toEqual(["120-183"]);
  await vi.advanceTimersByTimeAsync(199);
  expect(one.written).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(one.written[1]).toBe("184-184");
  // Bytes count, not letters.
  add(one, 10);
  add(one, 1, "é".repeat(40_000));
  await vi.advanceTimersByTimeAsync(0);
  expect(one.written.slice(2)).toEqual(["185-194", "195-195"]);
});

test("the session is stored at once the first time, then with what else changed", async () => {
  const one = queue();
  one.chat.sessionChanged({ id: 1 });
  expect(one.chat.isBusy()).toBe(true);
  await vi.advanceTimersByTimeAsync(0);
  expect(one.written).toEqual(['undefined-undefined {"id":1}']);
  one.chat.sessionChanged({ id: 1 });
  add(one, 2);
  // An answer that still comes in holds no window open.
  expect(one.chat.isBusy()).toBe(false);
  one.chat.finish({ id: 1 });
  one.chat.finish({ id: 1 });
  await vi.advanceTimersByTimeAsync(1000);
  expect(one.written.slice(1)).toEqual(['0-1 {"id":1} end']);
  one.chat.sessionChanged({ id: 2 });
  await vi.advanceTimersByTimeAsync(200);
  expect(one.written).toHaveLength(3);
});

test("after a failure everything waits, and then follows in its order", async () => {
  const one = queue();
  one.state.fails = true;
  add(one, 1);
  await vi.advanceTimersByTimeAsync(200);
  add(one, 1);
  await vi.advanceTimersByTimeAsync(200);
  expect([one.written, one.state.errors]).toEqual([[], 1]);
  one.state.fails = false;
  await one.chat.retry();
  expect([one.written, one.state.saved]).toEqual([["0-0", "1-1"], 1]);
});
