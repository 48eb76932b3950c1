import { api } from "@velto/backend/convex/_generated/api";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { convex } from "@/lib/data/backend-client";
import { useFastQuery } from "@/lib/data/queries";
import { queryClient } from "@/lib/data/query-client";
import { SignedIn } from "@/testing/signed-in";
import { FrameBoundary } from "./frame-boundary";

const Company = () => <p>{useFastQuery(api.organizations.getMine, {}).name}</p>;

test("a window whose reads have failed comes back with them", async ({ onTestFinished }) => {
  // Earlier tests may have read the company.
  queryClient.clear();
  let result: unknown = new Error("Sign in to continue.");
  let tell = () => {};
  const read = () => {
    if (result instanceof Error) throw result;
    return result;
  };
  const onUpdate = (listener: () => void) => {
    tell = listener;
    return () => {};
  };
  vi.spyOn(convex, "query").mockImplementation(async () => read() as never);
  vi.spyOn(convex, "watchQuery").mockReturnValue({ localQueryResult: read, onUpdate } as never);
  onTestFinished(() => void vi.restoreAllMocks());
  await render(
    <SignedIn>
      <FrameBoundary>
        <Company />
      </FrameBoundary>
    </SignedIn>,
  );
  await expect.element(page.getByText("Sign in to continue.")).toBeVisible();
  result = { name: "Tallowbridge" };
  tell();
  await expect.element(page.getByText("Tallowbridge")).toBeVisible();
});
