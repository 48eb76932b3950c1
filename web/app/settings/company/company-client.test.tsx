import { api } from "@velto/backend/convex/_generated/api";
import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { answer } from "@/testing/answer";
import { SignedIn } from "@/testing/signed-in";
import { CompanyInfoPageClient } from "./company-client";

test("a company's first ZIP code is stored letter by letter, with its state once that is known", async () => {
  const { getMine, getSquareLogoUrl, getTextLogoUrl } = api.marketingSettings;
  const reads = [api.organizations.getMine, getMine, getSquareLogoUrl, getTextLogoUrl];
  for (const read of reads) answer(read, {}, null);
  answer(api.organizations.getMine, {}, { _id: "org", name: "Alder Loans" });
  const mutation = vi.fn(async (_name: unknown, _args: object) => null);
  await render(
    <SignedIn backend={{ mutation }}>
      <PreloadBoundary preloads={reads.map((read) => queryPreload(read, {}))}>
        <CompanyInfoPageClient />
      </PreloadBoundary>
    </SignedIn>,
  );
  const stored = () => mutation.mock.calls.map(([, args]) => (args as { update: { address: object } }).update.address);
  const zipCode = page.getByRole("textbox", { name: "Zip Code" });
  const address = { streetAddress: "", city: "" };
  await userEvent.fill(zipCode, "43");
  await expect.poll(stored).toEqual([{ ...address, zip: "43", state: "" }]);
  await userEvent.fill(zipCode, "43215");
  await expect.poll(() => stored().at(-1)).toEqual({ ...address, zip: "43215", state: "oh" });
});
