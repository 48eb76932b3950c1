import { ConvexProvider, type ConvexReactClient } from "convex/react";
import { type FunctionReference, getFunctionName } from "convex/server";
import { afterEach, expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { desktop } from "@/lib/desktop";
import { UploadLeadsForm } from "./upload-leads-form";

afterEach(() => void vi.restoreAllMocks());

const CSV = `Name,Mail,Phone,Who
José Álvarez,jose@example.com,614-555-0123,Cal
Ada Thornquist,ada@example.com,614-555-0124,Cal
Ruth Castro,,614-555-0125,Cal`;

const PROPOSAL = {
  fields: [
    { targetField: "primaryBorrower.firstName", sourceColumns: ["Name"], transforms: [{ type: "splitName" }] },
    { targetField: "primaryBorrower.lastName", sourceColumns: ["Name"], transforms: [{ type: "splitName" }] },
    { targetField: "primaryBorrower.email", sourceColumns: ["Mail", "Nowhere"], transforms: [{ type: "explode" }] },
    { targetField: "primaryBorrower.phone", sourceColumns: ["Phone"], transforms: [] },
  ],
};

async function open(answer: { status: number; body: object }) {
  vi.spyOn(desktop, "apiRequest").mockResolvedValue({ status: answer.status, body: JSON.stringify(answer.body) });
  const uploaded: File[] = [];
  vi.spyOn(window, "fetch").mockImplementation(async (_url, init) => {
    uploaded.push(init!.body as File);
    return new Response("{}");
  });
  const mutation = vi.fn(async (write: FunctionReference<"mutation">, _args: unknown): Promise<unknown> => {
    const name = getFunctionName(write);
    if (name === "csvImports:generateUploadUrl") return { key: "k1", url: "http://127.0.0.1:1/up" };
    // The import fails, so the review stays open.
    if (name === "csvImports:createMappedCsvImport") throw new Error("away");
    return null;
  });
  await page.viewport(1280, 840);
  const user = { firstName: "Caleb", lastName: "Ostrander" };
  await render(
    <ConvexProvider client={{ mutation } as unknown as ConvexReactClient}>
      <UploadLeadsForm
        leadProviderName="Acme"
        leadProviderSlug="acme"
        organizationMembers={[{ _id: "m1", fullName: "", user, isRemoved: false, role: "loan_officer" }] as never}
        activeLeadCreatedSequences={[]}
        onDone={() => {}}
      />
    </ConvexProvider>,
  );
  await userEvent.upload(document.querySelector<HTMLInputElement>("input[type=file]")!, new File([CSV], "leads.csv"));
  await expect.element(page.getByText("Lead Preview · Row 1")).toBeVisible();
  return { mutation, uploaded };
}

async function pick(label: string, option: string) {
  await userEvent.click(page.getByRole("combobox", { name: label }).first());
  await userEvent.click(page.getByRole("option", { name: option, exact: true }));
}
const summary = (text: string) => expect.element(page.getByText(text, { exact: false })).toBeVisible();

test("leads are imported as the member has mapped them, once", async () => {
  const { mutation, uploaded } = await open({ status: 200, body: PROPOSAL });
  await summary("0 ready; 3 missing required values will be skipped.");
  await pick("Assigned Loan Officer Column", "Who");
  await summary("Map 1 more loan officer values to import.");
  await expect.element(page.getByRole("button", { name: "Import 0 leads" })).toBeDisabled();
  await pick("Cal", "Caleb Ostrander");
  await summary("2 ready; 1 missing required values will be skipped.");

  await userEvent.click(page.getByRole("checkbox", { name: /without sequence/ }));
  await userEvent.click(page.getByRole("button", { name: "Import 2 leads" }));
  await summary("evaluated against 0 active New lead sequences. Matching leads may immediately");
  expect(uploaded).toEqual([]);
  await userEvent.click(page.getByRole("button", { name: "Import and allow enrollment" }));
  await summary("Failed to start lead import.");
  expect(await uploaded[0]!.text()).toContain("José,Álvarez,jose@example.com,+16145550123,m1,2\r\nAda,");
  const [, created] = mutation.mock.calls.find(
    ([write]) => getFunctionName(write) === "csvImports:createMappedCsvImport",
  )!;
  expect(created).toEqual({ csvStorageKey: "k1", leadProviderSlug: "acme", skipSequenceEnrollment: false });

  // The proposed mapping doesn't come back.
  await pick("Email", "Mail");
  await summary("0 ready; 3 missing required values will be skipped.");
});

test("without a proposal the columns are mapped by hand", async () => {
  await open({ status: 502, body: { error: "Couldn't generate a mapping. Map the columns yourself." } });
  await expect.element(page.getByRole("alert")).toHaveTextContent("Map the columns yourself.");
  await pick("City", "Name");
  await expect.element(page.getByRole("definition").nth(7)).toHaveTextContent("José Álvarez");
});
