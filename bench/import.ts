import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ConvexHttpClient } from "convex/browser";
import type { FunctionReference } from "convex/server";
import { api, internal } from "@velto/backend/convex/_generated/api";
import { OFFICER_COLUMN } from "@velto/leads/import-fields";
import { writeCsv } from "@velto/leads/write-csv";
import { Program } from "../e2e/program";
import { startApart } from "../server/deployment/testing/apart";
import { atMost, type Figure } from "./lib/figures";
import { metric } from "./lib/windows";

const LEADS = 5000;
const LINES = 100_000;
const COLUMNS = 20;
const identity = { subject: "nora", sessionId: "desk", activeOrganizationId: "coo" };

// The bench starts itself once more as the server.
if (process.argv[2] === "serve") await import("./lib/later-deployment");

/** An organisation with ten thousand loans, as one of its members. */
async function prepare(url: string): Promise<ConvexHttpClient> {
  const client = new ConvexHttpClient(url);
  (client as unknown as { setAdminAuth(key: string, as: object): void }).setAdminAuth("key", identity);
  const changes = [
    { table: "user", id: "nora", row: { name: "Nora", email: "nora@example.com" } },
    { table: "session", id: "desk", row: { userId: "nora", expiresAt: "2100-01-01T00:00:00Z" } },
    { table: "organization", id: "coo", row: { name: "Company", slug: "coo" } },
    { table: "member", id: "nora@coo", row: { userId: "nora", organizationId: "coo", role: "admin" } },
  ];
  await client.mutation(internal.mirror.apply as unknown as FunctionReference<"mutation">, { changes });
  const demo = { organizationAuthId: "coo", size: "large" };
  await client.action(internal.demo.create as unknown as FunctionReference<"action">, demo);
  return client;
}

async function startImport(client: ConvexHttpClient): Promise<string> {
  const [source] = await client.query(api.leadProviders.list, {});
  const { _id: officerId } = await client.query(api.organizationMemberships.getSelf, {});
  const names = ["firstName", "lastName", "email", "phone"].map((name) => `primaryBorrower.${name}`);
  const leads = Array.from({ length: LEADS }, (_, index) => [
    ...["Ada", `Number ${index}`, `lead${index}@example.com`, `+1614${2_000_000 + index}`],
    ...[`${index} Quarry Lane`, "Columbus", "oh", "43215", 250_000, "refi", officerId],
  ]);
  const home = ["streetAddress", "city", "state", "zip"].map((name) => `subjectProperty.${name}`);
  const body = writeCsv([...names, ...home, "loanSetup.loanAmount", "loanSetup.refiOrPurchase", OFFICER_COLUMN], leads);
  const { key, url } = await client.mutation(api.csvImports.generateUploadUrl, {});
  await fetch(url, { method: "PUT", headers: { "content-type": "text/csv" }, body });
  await client.mutation(api.csvImports.syncMetadata, { key });
  return client.mutation(api.csvImports.createMappedCsvImport, {
    csvStorageKey: key,
    leadProviderSlug: source!.slug,
    skipSequenceEnrollment: true,
  });
}

/** The longest time that a colleague waits for a small answer until all leads are stored. */
async function measureImport() {
  const folder = mkdtempSync(join(tmpdir(), "velto-bench-"));
  process.env["BENCH_AHEAD"] = "0";
  const server = await startApart(import.meta.filename, folder);
  try {
    const client = await prepare(server.url);
    const csvImportId = await startImport(client);
    const begun = performance.now();
    let longest = 0;
    for (;;) {
      const start = performance.now();
      const status = await client.query(api.csvImports.getMappedImportStatus, { csvImportId });
      longest = Math.max(longest, performance.now() - start);
      if (status?.status !== "pending") break;
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
    const seconds = (performance.now() - begun) / 1000;
    return [
      { name: "5,000 leads into 10,000 loans", value: `${seconds.toFixed(1)} s`, goal: "≤ 30 s", ok: seconds <= 30 },
      atMost("a colleague's query meanwhile", longest, 100),
    ];
  } finally {
    server.process.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** A large file is chosen in the real window, which must go on moving. */
async function measureReading() {
  const program = new Program();
  try {
    await program.start();
    const page = await program.signIn("admin");
    const lines = Array.from({ length: LINES }, (_, line) =>
      Array.from({ length: COLUMNS }, (_column, column) => `value ${column} of ${line}`),
    );
    const path = join(program.data, "leads.csv");
    writeFileSync(
      path,
      writeCsv(
        Array.from({ length: COLUMNS }, (_, column) => `Column ${column}`),
        lines,
      ),
    );
    await page.getByRole("link", { name: "Settings" }).first().click();
    await page.getByRole("link", { name: "Sources" }).click();
    await page.getByRole("link", { name: /Website/ }).click();
    await page.getByRole("button", { name: "Lead Source Actions" }).click();
    await page.getByRole("menuitem", { name: "Upload Leads" }).click();
    await page.locator("input[type=file]").waitFor({ state: "attached" });
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    const { root } = await session.send("DOM.getDocument");
    const { nodeId } = await session.send("DOM.querySelector", { nodeId: root.nodeId, selector: "input[type=file]" });
    const [start, busy] = [performance.now(), await metric(session, "TaskDuration")];
    // The test tool itself would carry the whole file through the page.
    await session.send("DOM.setFileInputFiles", { nodeId, files: [path] });
    await page.getByText("Lead Preview").waitFor();
    const time = performance.now() - start;
    const work = ((await metric(session, "TaskDuration")) - busy) * 1000;
    return [
      atMost("a file of 100,000 lines is read", time, 3000),
      { name: "what the page itself does meanwhile", value: `${work.toFixed(0)} ms` },
    ];
  } finally {
    await program.remove();
  }
}

export async function run(): Promise<Figure[]> {
  return [...(await measureReading()), ...(await measureImport())];
}
