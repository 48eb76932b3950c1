import { api } from "@velto/backend/convex/_generated/api";
import { expect, test } from "vitest";
import type { ReactNode } from "react";
import { cleanup, render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { answer } from "@/testing/answer";
import { SignedIn } from "@/testing/signed-in";
import { openRouter, WithRouter } from "@/testing/with-router";
import { Finder } from "./finder";

const OWN = [
  [api.memberFavorites.listMine, []],
  [api.teams.getMine, []],
  [api.organizationMemberships.getSelf, { fullName: "Nora Castellan", role: "org:admin" }],
] as const;

/** The answer of the loan search, given by the test in the backend's place. */
function found(searchQuery: string, ...names: string[]) {
  const paginationOpts = { cursor: null, numItems: 5 };
  const page = names.map((borrowerName, index) => ({ identifier: `LAK-00${index}`, borrowerName }));
  answer(
    api.loans.search,
    { searchQuery, paginationOpts },
    {
      page,
      isDone: true,
      continueCursor: "",
    },
  );
}

async function openFinder(finders = <Finder />) {
  for (const [query, result] of OWN) answer(query, {}, result);
  const { router } = openRouter("/tasks");
  await render(
    <SignedIn>
      <PreloadBoundary preloads={OWN.map(([query]) => queryPreload(query, {}))}>
        <WithRouter router={router}>{finders}</WithRouter>
      </PreloadBoundary>
    </SignedIn>,
  );
  return () => router.state().location.pathname;
}

const field = page.getByLabelText("Find", { exact: true });
const chosen = page.getByRole("option", { selected: true });

test("after a choice the keys belong to the window again, not to the closed finder", async () => {
  const path = await openFinder();
  await userEvent.keyboard("/");
  await expect.element(field).toHaveFocus();
  await expect.element(chosen).toHaveTextContent("Messages");
  await userEvent.keyboard("{ArrowDown}{Enter}");
  await expect.element(field).not.toBeInTheDocument();
  expect(path()).toBe("/calls");
  await expect.element(page.getByLabelText("Open finder")).toHaveFocus();

  await userEvent.keyboard("my");
  expect(path()).toBe("/calls");
  await userEvent.keyboard("/");
  await expect.element(field).toHaveFocus();
  // While it closes, too.
  await userEvent.keyboard("ab{Escape}/c");
  await expect.element(field).toHaveValue("c");
});

test("Enter during the search opens what it finds, and leaves the text where it finds nothing", async () => {
  const path = await openFinder();
  await userEvent.keyboard("/zzz{Enter}");
  found("zzz");
  await expect.element(page.getByText("No Results")).toBeVisible();
  await expect.element(field).toHaveValue("zzz");

  await userEvent.clear(field);
  await userEvent.keyboard("an{Enter}");
  expect(path()).toBe("/tasks");
  found("an", "Delphine Moreau");
  await expect.element(field).not.toBeInTheDocument();
  expect(path()).toBe("/loans/LAK-000");
});

test("an entry that was pointed at stays so while loans arrive above it", async () => {
  const path = await openFinder();
  await userEvent.keyboard("/ca{ArrowDown}");
  await expect.element(chosen).toHaveTextContent("Calls");
  found("ca", "Camila Ferreira", "Carl Winther", "Carla Ruiz", "Caspar Holm", "Cato Lindqvist");
  await expect.element(page.getByText("Cato Lindqvist")).toBeInTheDocument();
  await expect.element(chosen).toHaveTextContent("Calls");
  await expect.element(chosen).toBeInViewport({ ratio: 0.5 });
  await userEvent.keyboard("{Enter}");
  expect(path()).toBe("/calls");
});

test("the key opens one finder, also beside sidebars that show no field", async () => {
  const beside = (sidebar: ReactNode) => (
    <>
      <Finder hasField={false} />
      {sidebar}
    </>
  );
  for (const sidebar of [null, <Finder key="field" />]) {
    await openFinder(beside(sidebar));
    await userEvent.keyboard("/");
    await expect.element(field).toHaveFocus();
    expect(field.elements()).toHaveLength(1);
    await cleanup();
  }
});
