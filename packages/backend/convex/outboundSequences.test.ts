import { emptySequenceMessage } from "@velto/sequences/outbound-sequences";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { addOrganization, startBackend } from "./lib/fixture.support";

const NOW = Date.parse("2026-03-10T15:00:00Z");
const HOUR = 3_600_000;
beforeEach(() => vi.useFakeTimers({ now: NOW }));
afterEach(() => vi.useRealTimers());

/** A loan two steps into a sequence of three: the first was sent, the second is on its way. */
async function startRun() {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin" });
  const { _id: loanId } = await company.addLoan({ officer: "Nora" });
  const { orgId } = company.team;
  const runId = await backend.run(async (ctx) => {
    const sequenceId = await ctx.db.insert("outboundSequences", { orgId, name: "Nudge", updatedAt: NOW });
    const step = { id: "1", type: "dial" as const, wait: { amount: 1, unit: "hours" as const } };
    const stepIds: Id<"outboundSequenceSteps">[] = [];
    for (const position of [0, 1, 2])
      stepIds.push(
        await ctx.db.insert("outboundSequenceSteps", {
          orgId,
          sequenceId,
          position,
          revision: 1,
          updatedAt: NOW,
          step,
        }),
      );
    const planned = { revision: 1, type: step.type, wait: step.wait, step };
    const id = await ctx.db.insert("sequenceRuns", {
      orgId,
      sequenceId,
      sequenceName: "Nudge",
      loanId,
      requestId: "r",
      startedAt: NOW,
      status: "running",
      paused: false,
      resumable: false,
      nextIndex: 2,
      nextDueAt: NOW + HOUR,
      plannedSteps: stepIds.map((stepId) => ({ ...planned, stepId })),
    });
    for (const [index, kind] of (["success", "running"] as const).entries())
      await ctx.db.insert("outboundSequenceStepRuns", {
        runId: id,
        stepId: stepIds[index]!,
        kind,
        startedAt: NOW,
        revision: 1,
        type: "dial",
        wait: step.wait,
      });
    return id;
  });
  return { backend, nora: company.as("Nora"), runId };
}

test("a stopped run goes no further and keeps what was done", async () => {
  const { nora, runId } = await startRun();
  const kinds = async () => (await nora.query(api.outboundSequences.getRun, { runId }))!.steps.map(({ kind }) => kind);
  expect(await kinds()).toEqual(["success", "running", "waiting"]);
  await nora.mutation(api.outboundSequences.stopRun, { runId });
  expect(await kinds()).toEqual(["success", "failed", "notStarted"]);
  const stopped = await nora.query(api.outboundSequences.getRun, { runId });
  expect(stopped).toMatchObject({ status: "exited", exitReason: "Stopped manually" });
  vi.setSystemTime(NOW + HOUR);
  await nora.mutation(api.outboundSequences.stopRun, { runId });
  expect(await nora.query(api.outboundSequences.getRun, { runId })).toEqual(stopped);
});

test("a resumed run is late by as long as it was paused", async () => {
  const { backend, nora, runId } = await startRun();
  const resume = () => nora.mutation(api.outboundSequences.resumeRun, { runId });
  expect(await resume()).toEqual({ resumed: false });
  await backend.run((ctx) => ctx.db.patch(runId, { paused: true, resumable: true, pausedAt: NOW }));
  vi.setSystemTime(NOW + 5 * HOUR);
  expect(await resume()).toEqual({ resumed: true });
  expect(await backend.run((ctx) => ctx.db.get(runId))).toMatchObject({ paused: false, nextDueAt: NOW + 6 * HOUR });
});

test("no loan enters a deleted sequence, and those in it go on", async () => {
  const { backend, nora, runId } = await startRun();
  const { sequenceId } = (await backend.run((ctx) => ctx.db.get(runId)))!;
  await nora.mutation(api.outboundSequences.setForNewLeads, { sequenceId, isForNewLeads: true });
  await nora.mutation(api.outboundSequences.remove, { sequenceId });
  const paginationOpts = { cursor: null, numItems: 20 };
  expect((await nora.query(api.outboundSequences.list, { paginationOpts })).page).toEqual([]);
  expect(await nora.query(api.sequences.listActiveLeadCreatedForImport, {})).toEqual([]);
  const { _id: loanId } = (await backend.run((ctx) => ctx.db.query("newLoans").first()))!;
  const enroll = nora.mutation(api.outboundSequences.enroll, { loanId, requestId: "late", sequenceId });
  await expect(enroll).rejects.toThrow("This sequence was deleted.");
  expect(await nora.query(api.outboundSequences.getRun, { runId })).toMatchObject({ status: "running" });
});

test("nobody enters a sequence whose letters can't leave", async () => {
  const wait = { amount: 1, unit: "hours" as const };
  const { backend, nora, runId } = await startRun();
  const { loanId, sequenceId } = await backend.run(async ({ db }) => {
    const run = (await db.get(runId))!;
    const step = { id: "1", type: "email" as const, wait, subject: "Welcome", body: "Hello." };
    await db.patch(run.plannedSteps[1]!.stepId, { step });
    await db.patch(run.orgId, { address: undefined });
    return run;
  });
  const missing = "Emails of sequences need your company's address.";
  const enroll = nora.mutation(api.outboundSequences.enroll, { loanId, requestId: "late", sequenceId });
  await expect(enroll).rejects.toThrow(missing);
  const choose = (isForNewLeads: boolean) =>
    nora.mutation(api.outboundSequences.setForNewLeads, { sequenceId, isForNewLeads });
  await expect(choose(true)).rejects.toThrow(missing);
  await choose(false);
  // A sequence that was switched on first refuses a letter, too.
  const calls = await nora.mutation(api.outboundSequences.create, { name: "Calls" });
  await nora.mutation(api.outboundSequences.setForNewLeads, { sequenceId: calls, isForNewLeads: true });
  const step = { id: "1", type: "email" as const, wait, subject: "", body: emptySequenceMessage };
  const add = nora.mutation(api.outboundSequences.change, { sequenceId: calls, change: { type: "addStep", step } });
  await expect(add).rejects.toThrow(missing);
});
