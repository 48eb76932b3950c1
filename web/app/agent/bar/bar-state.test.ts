import { expect, test } from "vitest";
import { asksForNewChat, type BarState, changePanel, closeChat, CLOSED_BAR, type PanelRequest } from "./bar-state";

const open = (chatId?: string): PanelRequest => ({ isOpen: true, triggerId: chatId ?? "new", chatId, isPress: true });
const press = (chatId?: string): PanelRequest => ({ ...open(chatId), isOpen: false });
const minimize: PanelRequest = { isOpen: false, triggerId: null, chatId: undefined, isPress: false };
const started = (state: BarState): BarState => ({ ...state, activeId: "started" });

/** Open or not, on which chat, in which panel. */
const shown = ({ isOpen, activeId, panel }: BarState) =>
  `${isOpen ? "open" : "closed"} ${activeId ?? "new"} ${panel.key}`;

const onChat = changePanel(CLOSED_BAR, open("a"));
const onNew = changePanel(CLOSED_BAR, open());

test.each<[string, BarState, PanelRequest, string]>([
  ["closed, a chat", CLOSED_BAR, open("a"), "open a 1"],
  ["closed, a new chat", CLOSED_BAR, open(), "open new 1"],
  ["on a chat, another one", onChat, open("b"), "open b 2"],
  ["on a chat, a new chat", onChat, open(), "open new 2"],
  ["on a new chat that was begun, a new chat", started(onNew), press(), "open new 2"],
  ["on a new chat, a new chat", onNew, press(), "closed new 1"],
  ["on a chat, the same", onChat, press("a"), "closed a 1"],
  ["on a chat, away", onChat, minimize, "closed a 1"],
])("pressed %s", (_, state, request, expected) => {
  expect(shown(changePanel(state, request))).toBe(expected);
  expect(asksForNewChat(state, request)).toBe(state === onNew ? false : shown(state).endsWith("started 1"));
});

test("a chat that is closed leaves the bar, with its panel when it is shown", () => {
  expect(shown(closeChat(onChat, "b"))).toBe("open a 1");
  const state = closeChat(onChat, "a");
  expect([shown(state), [...state.closed]]).toEqual(["closed a 1", ["a"]]);
});
