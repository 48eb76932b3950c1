import { QueryClientProvider } from "@tanstack/react-query";
import { ToastProvider } from "@velto/ui/components/toast";
import { ConvexProvider, type ConvexReactClient } from "convex/react";
import { ConvexError } from "convex/values";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { GlobalDialog } from "@/app/frame/dialogs/global-dialog";
import { queryClient } from "@/lib/data/query-client";
import { readableError } from "@/lib/data/readable-error";
import { openRouter, WithRouter } from "@/testing/with-router";
import { openAddLiability } from "./open-add-liability";

test("a refused debt comes back as it was typed", async () => {
  const mutation = () => Promise.reject(readableError(new ConvexError("This borrower is no longer on the loan.")));
  await render(
    <QueryClientProvider client={queryClient}>
      <ConvexProvider client={{ mutation } as unknown as ConvexReactClient}>
        <WithRouter router={openRouter("/loans/LAK-030/liabilities").router}>
          <ToastProvider>
            <GlobalDialog />
          </ToastProvider>
        </WithRouter>
      </ConvexProvider>
    </QueryClientProvider>,
  );
  const props = { loanId: "loan", borrowerIds: ["ada"], onCreated: () => {} };
  openAddLiability(props as unknown as Parameters<typeof openAddLiability>[0]);
  const field = (name: string) => page.getByRole("textbox", { name });
  await userEvent.fill(field("Creditor"), "Chase Auto");
  await userEvent.fill(field("Balance"), "12500");
  await userEvent.fill(field("Monthly Payment"), "310");
  await userEvent.click(page.getByRole("button", { name: "Add Liability" }));
  await expect.element(page.getByText("This borrower is no longer on the loan.")).toBeVisible();
  await expect.element(field("Creditor")).toHaveValue("Chase Auto");
  await expect.element(field("Balance")).toHaveValue("12,500");
  await expect.element(field("Monthly Payment")).toHaveValue("310");
});
