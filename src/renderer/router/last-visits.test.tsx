import { beforeEach, expect, test } from "vitest";
import { takeLastVisits } from "./last-visits";

const visits = { history: [{ pathname: "/inbox", search: {}, hash: "" }], index: 0 };
const kept = (more: object) =>
  sessionStorage.setItem("last-visits", JSON.stringify({ identity: "nora", ...visits, ...more }));

beforeEach(() => sessionStorage.clear());

test.each([
  ["a reload", { isLeft: true }, true],
  ["a crash", {}, true],
  ["another crash of the page that was opened again", { suspect: "/inbox" }, false],
  ["a crash of the next page", { suspect: "/tasks" }, true],
  ["a reload of the page that was opened again", { isLeft: true, suspect: "/inbox" }, true],
  ["a reload for somebody else", { isLeft: true, identity: "caleb" }, false],
])("after %s the window goes on where it was: %j, %s", (_, state, goesOn) => {
  kept(state);
  expect(takeLastVisits("nora")?.history).toEqual(goesOn ? visits.history : undefined);
});

test("a page that crashes each time is opened again once", () => {
  kept({});
  expect([takeLastVisits("nora"), takeLastVisits("nora")]).toEqual([expect.objectContaining(visits), undefined]);
});
