import { api } from "@velto/backend/convex/_generated/api";
import { ConvexProvider, type ConvexReactClient } from "convex/react";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { QueryClientProvider } from "@tanstack/react-query";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { queryClient } from "@/lib/data/query-client";
import { answer } from "@/testing/answer";
import { openRouter, WithRouter } from "@/testing/with-router";
import { RecentLoanTracker } from "./recent-loan-tracker";

test("each arrival at a loan is recorded once, and a failed record again at the next chance", async () => {
  answer(api.recentlyViewedLoans.listMine, {}, []);
  const mutation = vi.fn(async (_mutation: unknown, _args: { loanKey: string }) => null);
  const recorded = () => {
    const keys = mutation.mock.calls.map(([, { loanKey }]) => loanKey);
    mutation.mockClear();
    return keys;
  };
  const { router, go } = openRouter("/my-loans");
  await render(
    <QueryClientProvider client={queryClient}>
      <ConvexProvider client={{ mutation } as unknown as ConvexReactClient}>
        <PreloadBoundary preloads={[queryPreload(api.recentlyViewedLoans.listMine, {})]}>
          <WithRouter router={router}>
            <RecentLoanTracker />
          </WithRouter>
        </PreloadBoundary>
      </ConvexProvider>
    </QueryClientProvider>,
  );

  const visits = async (...paths: string[]) => {
    for (const path of paths) {
      go(path);
      // The page is drawn, and with it the tracker told, before the next move.
      await new Promise((resolve) => setTimeout(resolve));
    }
    return recorded();
  };
  expect(await visits("/loans/LAK-007", "/loans/LAK-007/assets", "/loans/LAK-7")).toEqual(["LAK-7"]);
  expect(await visits("/loans/RIV-2/credit", "/tasks", "/loans/RIV-2", "/loans/broken")).toEqual(["RIV-2", "RIV-2"]);

  mutation.mockRejectedValueOnce(new Error("offline"));
  expect(await visits("/loans/LAK-8")).toEqual(["LAK-8"]);
  window.dispatchEvent(new Event("online"));
  window.dispatchEvent(new Event("focus"));
  expect(recorded()).toEqual(["LAK-8"]);
});
