import { api } from "@velto/backend/convex/_generated/api";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { queryClient, queryOptions } from "@/lib/data/query-client";
import { SignedIn } from "@/testing/signed-in";
import { openRouter, WithRouter } from "@/testing/with-router";
import { only } from "./only";

test("a page comes and goes with the right for it", async () => {
  const { queryKey } = queryOptions(api.organizationMemberships.getSelf, {});
  const become = (role: string) => queryClient.setQueryData(queryKey, { role });
  become("org:loan_officer");
  const Gate = only("mayAdminister").component!.loaded!;
  await render(
    <SignedIn>
      <WithRouter router={openRouter("/workspace/sequences").router}>
        <Gate params={{}} searchParams={{}}>
          Sequences
        </Gate>
      </WithRouter>
    </SignedIn>,
  );
  await expect.element(page.getByText("Unable to load this page.")).toBeVisible();
  await expect.element(page.getByRole("link", { name: "Go to My Loans" })).toBeVisible();
  become("org:admin");
  await expect.element(page.getByText("Sequences")).toBeVisible();
  become("org:loan_officer");
  await expect.element(page.getByText("Unable to load this page.")).toBeVisible();
});
