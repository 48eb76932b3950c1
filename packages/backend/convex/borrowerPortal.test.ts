import { base64FromBytes } from "@velto/utils/base64";
import { createHmac } from "node:crypto";
import { PDFDocument } from "pdf-lib";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { addOrganization, startBackend } from "./lib/fixture.support";

const KEY = "key of the portal";

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubEnv("BORROWER_PORTAL_ADDRESS", "https://portal.example");
  vi.stubEnv("BORROWER_PORTAL_KEY", KEY);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

async function open() {
  const backend = startBackend();
  const company = await addOrganization(backend, "one", { Nora: "admin" });
  const loan = await company.addLoan({ officer: "Nora" });
  const report = async (document: object, { loanId = loan._id as string, key = KEY } = {}) => {
    const body = JSON.stringify({ loanId, document });
    const headers = { "x-signature": createHmac("sha256", key).update(body).digest("hex") };
    return (await backend.fetch("/portal", { method: "POST", headers, body })).status;
  };
  const entries = async () => {
    const route = { teamIdentifier: company.team.identifier, loanNumber: "1" };
    const summary = await company.as("Nora").query(api.loanDocumentWorkspace.getWorkspaceSummary, route);
    return summary.status === "ok" ? summary.entries : [];
  };
  const files = () => backend.run(async (ctx) => (await ctx.db.system.query("_storage").collect()).length);
  return { backend, company, loan, report, entries, files };
}

async function pdf(width = 600): Promise<string> {
  const paper = await PDFDocument.create();
  paper.addPage([width, 800]);
  return base64FromBytes(await paper.save());
}

test("what borrowers hand in comes into the loan once, read or not, and papers show their signatures", async () => {
  const { backend, report, entries, files } = await open();
  const paystub = { id: "1", title: "paystub.pdf", pdf: await pdf() };
  expect(await report(paystub, { key: "another" })).toBe(401);
  expect(await report(paystub, { loanId: "unknown" })).toBe(404);
  expect(await report({ ...paystub, pdf: btoa("GIF89a") })).toBe(400);
  const unsent = { id: "4", title: "Loan Estimate" };
  expect([await report(unsent), await report({ ...unsent, signatures: { given: 1, wanted: 2 } })]).toEqual([409, 409]);
  expect(await entries()).toEqual([]);
  expect(await files()).toBe(0);

  for (const title of [paystub.title, "again.pdf"]) expect(await report({ ...paystub, title })).toBe(200);
  vi.stubEnv("SANDBOX", "");
  expect(await report({ ...paystub, id: "2", title: "the same from another telephone.pdf" })).toBe(200);
  expect(await report({ id: "3", title: "w2.pdf", pdf: await pdf(500) })).toBe(200);
  expect(await entries()).toMatchObject([
    { title: "paystub.pdf", kind: "upload_source", stage: "received" },
    { title: "w2.pdf", kind: "stored_document", canProcessWithOcr: true },
  ]);
  expect(await files()).toBe(2);

  const shown = async () =>
    (await backend.run((ctx) => ctx.db.query("documents").collect())).map((each) => each.storageKey);
  const before = await shown();
  for (const [id, width] of [
    ["1", 510],
    ["3", 520],
  ] as const)
    expect(await report({ ...paystub, id, pdf: await pdf(width) })).toBe(200);
  expect(await files()).toBe(4);
  const after = await shown();
  expect(after.filter((key) => !before.includes(key))).toHaveLength(2);
  expect(await report(paystub), "repeated after the newer version").toBe(200);
  expect([await shown(), await files()]).toEqual([after, 4]);

  const estimate = { ...unsent, isLoanEstimate: true };
  const signed = async (given: number, more = {}) => {
    expect(await report({ ...estimate, ...more, signatures: { given, wanted: 2 } })).toBe(200);
    const paper = (await entries()).find(({ kind }) => kind === "loan_estimate");
    return paper && "signingStatus" in paper ? [paper.signingStatus, paper.signedCount] : [];
  };
  expect(await signed(0, { pdf: paystub.pdf })).toEqual(["awaiting_signatures", 0]);
  const second = await pdf(700);
  expect(await signed(0, { pdf: second })).toEqual(["awaiting_signatures", 0]);
  const papers = await shown();
  for (const repeated of [paystub.pdf, second]) await signed(0, { pdf: repeated });
  expect(await shown(), "both versions again").toEqual(papers);
  expect(await signed(2, { pdf: await pdf(710) })).toEqual(["signed", 2]);
  expect(await signed(1), "overtaken by the last one").toEqual(["signed", 2]);
  const log = await backend.run((ctx) => ctx.db.query("activities").collect());
  expect(log.filter(({ event }) => event.kind.startsWith("document")).map(({ actionText }) => actionText)).toEqual([
    'received "paystub.pdf"',
    'received "w2.pdf"',
    'received a newer version of "paystub.pdf"',
    'received a newer version of "w2.pdf"',
    'has 2 of 2 signatures on "Loan Estimate"',
  ]);
});

test("a scan too large for a report is fetched from the portal, and from nobody else", async () => {
  const { report, entries } = await open();
  const asked: unknown[] = [];
  let answer = new Response(null, { status: 500 });
  vi.stubGlobal("fetch", async (url: string, { headers }: { headers: object }) => {
    asked.push([url, headers]);
    return answer;
  });
  const scan = { id: "1", title: "scan.pdf", pdfUrl: "https://portal.example/files/1" };
  expect(await report({ ...scan, pdfUrl: "https://other.example/files/1" })).toBe(400);
  expect(await report(scan)).toBe(503);
  answer = new Response("%PDF-1.7");
  expect(await report(scan)).toBe(200);
  expect(asked).toEqual(Array.from({ length: 2 }, () => [scan.pdfUrl, { authorization: `Bearer ${KEY}` }]));
  expect(await entries()).toMatchObject([{ title: "scan.pdf" }]);
});

test("a letter of explanation counts as asked for once the portal has the request", async () => {
  const { backend, company, loan } = await open();
  const person = (await backend.run((ctx) => ctx.db.query("loanPeople").first()))!;
  const ask = () =>
    company.as("Nora").action(api.explanationRequests.createForLoanPerson, {
      loanId: loan._id,
      personId: person._id,
      prompt: " Why? ",
    });
  const kept = () => backend.run(async (ctx) => (await ctx.db.query("explanationRequests").collect()).length);
  const portal = vi.fn(async (_address: string, _request: { body: string }) => new Response(null, { status: 503 }));
  vi.stubGlobal("fetch", portal);
  await expect(ask()).rejects.toThrow("The borrower portal didn't answer.");
  expect(await kept()).toBe(0);
  portal.mockResolvedValue(Response.json({}));
  await ask();
  expect(await kept()).toBe(1);
  const ids = portal.mock.calls.map(([, request]) => (JSON.parse(request.body) as { id: string }).id);
  expect([ids.length, new Set(ids).size], "the first answer was lost").toEqual([2, 1]);
  const [address, { body }] = portal.mock.lastCall!;
  expect([address, JSON.parse(body)]).toMatchObject([
    "https://portal.example/letters",
    { loanId: loan._id, borrower: { name: person.fullName }, prompt: "Why?" },
  ]);
});

test("without a portal a letter is asked for by text or e-mail, and a document ends it", async () => {
  const { backend, company, loan } = await open();
  vi.stubEnv("BORROWER_PORTAL_ADDRESS", "");
  const nora = company.as("Nora");
  await backend.run(async (ctx) => {
    const assignment = { type: "personal" as const, membershipId: company.members.Nora! };
    const ready = { enabled: true, smsReady: true, voiceReady: true, numberType: "local" as const };
    await ctx.db.insert("telephonyNumbers", { orgId: company.orgId, number: "+16145550101", assignment, ...ready });
  });
  const person = (await backend.run((ctx) => ctx.db.query("loanPeople").first()))!;
  const request = { loanId: loan._id, personId: person._id, prompt: "The deposit of May 3", by: "sms" as const };
  for (let time = 0; time < 2; time += 1) await nora.action(api.explanationRequests.createForLoanPerson, request);
  const texts = (await backend.run((ctx) => ctx.db.query("smsMessages").collect())).map(({ body }) => body);
  expect(texts).toEqual([expect.stringContaining("The deposit of May 3")]);
  await backend.run((ctx) => ctx.db.patch(person.contactId, { email: "ada@borrower.example" }));
  await nora.action(api.explanationRequests.createForLoanPerson, { ...request, by: "email" });
  const mail = await backend.run((ctx) => ctx.db.query("outgoingMail").collect());
  expect(mail, "who doesn't answer a text gets the letter").toMatchObject([{ to: "ada@borrower.example" }]);
  const route = { teamIdentifier: company.team.identifier, loanNumber: "1" };
  const owed = () => nora.query(api.explanationRequests.listOwed, route);
  const [letter, ...others] = await owed();
  expect(others).toEqual([]);
  expect(letter).toMatchObject({ prompt: "The deposit of May 3", borrower: person.fullName });
  for (const isTakenBack of [false, true]) {
    await nora.mutation(api.explanationRequests.settle, { id: letter!._id, isTakenBack });
    expect(await owed()).toHaveLength(isTakenBack ? 1 : 0);
  }

  const paper = (title: string) =>
    backend.run((ctx) =>
      ctx.db.insert("documents", {
        ...{ orgId: company.orgId, loanId: loan._id, kind: "logical_document", title, updatedAt: 0 },
        collections: ["other"],
      }),
    );
  const link = async (logicalDocumentId: Id<"documents">) => {
    const entity = { type: "letter", id: letter!._id };
    await nora.mutation(api.documentProcessing.linkEntity, { logicalDocumentId, entity });
  };
  await link(await paper("Letter"));
  expect(await owed()).toEqual([]);
});
