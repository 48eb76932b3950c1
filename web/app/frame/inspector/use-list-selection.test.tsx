import { api } from "@velto/backend/convex/_generated/api";
import { NuqsTestingAdapter } from "nuqs/adapters/testing";
import type { ReactNode } from "react";
import { beforeEach, expect, test } from "vitest";
import { renderHook } from "vitest-browser-react";
import { page } from "vitest/browser";
import { writeCookie } from "@velto/ui/lib/browser/cookies";
import { queryClient } from "@/lib/data/query-client";
import { answer } from "@/testing/answer";
import { forgetListSelections, readListSelection, rememberListSelection } from "./list-selection-cookies";
import { useListSelection } from "./use-list-selection";

const inAddress = (search: string) =>
  function Address({ children }: { children: ReactNode }) {
    return (
      <NuqsTestingAdapter searchParams={search} hasMemory>
        {children}
      </NuqsTestingAdapter>
    );
  };

beforeEach(async () => {
  writeCookie("calls_selected_call", "", { maxAge: 0 });
  await page.viewport(1280, 800);
});

const open = (first: string, search = "", isOver?: (id: string) => boolean) =>
  renderHook(() => useListSelection("callId", first, isOver), { wrapper: inAddress(search) });

test("only a pick is remembered, and comes back before the list's first item", async () => {
  const { result, act } = await open("first");
  expect([result.current[0], readListSelection("callId")]).toEqual(["first", ""]);

  await act(() => result.current[1]("a b;c"));
  await expect.poll(() => result.current[0]).toBe("a b;c");
  expect(readListSelection("callId")).toBe("a b;c");

  await act(() => result.current[1](null));
  await expect.poll(() => result.current[0]).toBe("a b;c");
  const later = await open("next");
  expect(later.result.current[0]).toBe("a b;c");
  const afterwards = await open("next", "", (id) => id === "a b;c");
  expect(afterwards.result.current[0]).toBe("next");
});

test("neither a row still being saved nor a narrow window's default is selected by itself", async () => {
  await open("first", "?callId=pending-1");
  expect(readListSelection("callId")).toBe("");
  await page.viewport(600, 800);
  const { result } = await open("first");
  expect(result.current[0]).toBe("");
});

test("nobody begins with what another member has picked on this computer", () => {
  const signIn = (_id: string) => answer(api.organizationMemberships.getSelf, {}, { _id });
  signIn("nora");
  rememberListSelection("meetingId", "nora's");
  expect(readListSelection("meetingId")).toBe("nora's");
  signIn("caleb");
  expect(readListSelection("meetingId")).toBe("");
  rememberListSelection("callId", "caleb's");
  expect([readListSelection("meetingId"), readListSelection("callId")]).toEqual(["", "caleb's"]);
  queryClient.clear();
  forgetListSelections();
});
