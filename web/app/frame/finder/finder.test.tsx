import { QueryClientProvider } from "@tanstack/react-query";
import { api } from "@velto/backend/convex/_generated/api";
import { ConvexProviderWithAuth, type ConvexReactClient } from "convex/react";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { queryClient, queryOptions } from "@/lib/data/query-client";
import { openRouter, WithRouter } from "@/testing/with-router";
import { Finder } from "./finder";

const OWN = [
  [api.memberFavorites.listMine, []],
  [api.teams.getMine, []],
  [api.organizationMemberships.getSelf, { fullName: "Nora Castellan" }],
] as const;

const client = { clearAuth: () => {} } as unknown as ConvexReactClient;
const signedOut = { isLoading: false, isAuthenticated: false, fetchAccessToken: async () => null };
const useSignedOut = () => signedOut;

test("after a choice the keys belong to the window again, not to the closed finder", async () => {
  for (const [query, result] of OWN) queryClient.setQueryData(queryOptions(query, {}).queryKey, result as never);
  const { router } = openRouter("/tasks");
  const path = () => router.state().location.pathname;
  await render(
    <QueryClientProvider client={queryClient}>
      <ConvexProviderWithAuth client={client} useAuth={useSignedOut}>
        <PreloadBoundary preloads={OWN.map(([query]) => queryPreload(query, {}))}>
          <WithRouter router={router}>
            <Finder />
          </WithRouter>
        </PreloadBoundary>
      </ConvexProviderWithAuth>
    </QueryClientProvider>,
  );
  const field = page.getByLabelText("Find", { exact: true });

  await userEvent.keyboard("/");
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}");
  await expect.element(field).not.toBeInTheDocument();
  expect(path()).toBe("/calls");
  await expect.element(page.getByLabelText("Open finder")).toHaveFocus();

  await userEvent.keyboard("my");
  expect(path()).toBe("/calls");
  await userEvent.keyboard("/");
  await expect.element(field).toHaveFocus();
});
