import { QueryClientProvider } from "@tanstack/react-query";
import { api } from "@velto/backend/convex/_generated/api";
import { ToastProvider } from "@velto/ui/components/toast";
import { ConvexProvider, type ConvexReactClient, type MutationOptions } from "convex/react";
import { ConvexError, type Value } from "convex/values";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { GlobalDialog } from "@/app/frame/dialogs/global-dialog";
import { openCreateLoan } from "@/app/pipeline/entry/open-create-loan";
import { queryClient } from "@/lib/data/query-client";
import { readableError } from "@/lib/data/readable-error";
import { answer } from "@/testing/answer";
import { QueryStore } from "@/testing/query-store";
import { openRouter, WithRouter } from "@/testing/with-router";
// The dialog loads it when it opens. On a busy machine that took longer than a press may wait for its field.
import "./create-loan-modal";

const ALL = { view: "all" as const, filters: [], paginationOpts: { cursor: null, numItems: 40 } };
const OF_TEAM = { ...ALL, teamIdentifier: "LAK" };

const type = (label: string, text: string) => userEvent.fill(page.getByRole("textbox", { name: label }), text);
const press = (name: string) => userEvent.click(page.getByRole("button", { name }));

test("a refused loan leaves the lists again and gives back what was typed", async () => {
  answer(
    api.organizationMemberships.getSelf,
    {},
    {
      _id: "me",
      orgId: "org",
      user: {},
    },
  );
  answer(api.leadProviders.list, {}, [{ _id: "web", name: "Website" }]);
  const store = new QueryStore()
    .add(api.organizationMemberships.getSelf, {}, { _id: "me" })
    .add(api.loans.list, ALL, { page: [] })
    .add(api.loans.list, OF_TEAM, { page: [] })
    .add(api.loans.counts, {}, { all: 2, qualified: 1, inProcess: 0, closed: 0 });
  const mutation = vi.fn(
    async (_mutation: unknown, args: Record<string, Value>, options?: MutationOptions<Record<string, Value>>) => {
      options?.optimisticUpdate?.(store, args);
      throw readableError(new ConvexError("This lead source is paused."));
    },
  );
  const { router } = openRouter("/inbox");
  await page.viewport(1280, 840);
  await render(
    <QueryClientProvider client={queryClient}>
      <ConvexProvider client={{ mutation } as unknown as ConvexReactClient}>
        <WithRouter router={router}>
          <ToastProvider>
            <GlobalDialog />
          </ToastProvider>
        </WithRouter>
      </ConvexProvider>
    </QueryClientProvider>,
  );

  openCreateLoan();
  await type("First Name", "  ");
  await press("Enter Property Address");
  await expect.element(page.getByText("Enter the borrower’s first name.")).toBeVisible();
  await type("First Name", "Ada");
  await type("Last Name", " Thornquist ");
  await type("Email", "ada@example.com");
  await type("Phone", "2165550177");
  await press("Enter Property Address");
  await type("Address", "12 Elm St");
  // The button inside the address comes next.
  await userEvent.keyboard("{Tab}Lakewood");
  // A slip, whose state must go with it.
  await type("ZIP Code", "27949");
  await type("ZIP Code", "44107");
  await press("Select Lead Source");
  await press("Create Loan");

  await expect.element(page.getByText("This lead source is paused.")).toBeVisible();
  expect(mutation.mock.calls[0]![1]).toEqual({
    address: { addressLine1: "12 Elm St", city: "Lakewood", postalCode: "44107", stateCode: "oh" },
    leadSourceId: "web",
    person: { email: "ada@example.com", firstName: "Ada", lastName: "Thornquist", mobilePhone: "+12165550177" },
  });
  expect(store.getQuery(api.loans.list, ALL)!.page).toMatchObject([
    { borrowerName: "Ada Thornquist", loanNumber: "Creating…", subjectPropertyState: "oh" },
  ]);
  expect(store.getQuery(api.loans.list, OF_TEAM)!.page).toEqual([]);
  expect(store.getQuery(api.loans.counts, {})).toEqual({ all: 3, qualified: 1, inProcess: 0, closed: 0 });
  expect(router.state().location.pathname).toBe("/my-loans");

  // Until it has faded out, the closing dialog takes every click.
  await expect.poll(() => document.querySelector("form")).toBeNull();
  await press("Retry");
  await press("Back");
  await expect.element(page.getByRole("textbox", { name: "Address" })).toHaveValue("12 Elm St");
  await press("Back");
  await expect.element(page.getByRole("textbox", { name: "First Name" })).toHaveValue("Ada");
});
