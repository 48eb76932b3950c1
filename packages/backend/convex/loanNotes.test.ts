import { expect, test } from "vitest";
import { api } from "./_generated/api";
import { addOrganization, startBackend } from "./lib/fixture.support";

const CONTENT = JSON.stringify({ type: "doc", content: [{ type: "paragraph" }] });
const step = (text: string) => JSON.stringify({ stepType: "replace", from: 1, to: 1, text });

async function openNotes() {
  const backend = startBackend();
  const company = await addOrganization(backend, "coo", { Nora: "admin", Caleb: "loan_officer" });
  const { identifier: id } = await company.addLoan();
  const nora = company.as("Nora");
  const submit = (version: number, steps: string[], clientId: string | number = 1) =>
    nora.mutation(api.loanNotes.submitSteps, { id, version, clientId, steps });
  const store = (version: number, content = CONTENT) =>
    nora.mutation(api.loanNotes.submitSnapshot, { id, version, content });
  const read = async (key = id) => ({
    ...(await nora.query(api.loanNotes.getSnapshot, { id: key })),
    latest: await nora.query(api.loanNotes.latestVersion, { id: key }),
  });
  return { company, nora, id, submit, store, read };
}

test("changes are added to the latest version only, and the others are told what they miss", async () => {
  const { nora, id, submit, store, read } = await openNotes();
  expect(await read()).toEqual({ content: null, version: 0, latest: null });
  await expect(submit(1, [step("a")])).rejects.toThrow("no longer exist");

  await store(1);
  expect(await submit(1, [step("a"), step("b")], "nora")).toEqual({ status: "synced" });
  expect(await submit(1, [step("c")], "caleb")).toEqual({
    status: "needs-rebase",
    steps: [step("a"), step("b")],
    clientIds: ["nora", "nora"],
  });
  expect(await submit(3, [step("c")], "caleb")).toEqual({ status: "synced" });
  await expect(submit(5, [step("d")])).rejects.toThrow("no longer exist");
  await expect(submit(Number.NaN, [step("d")])).rejects.toThrow("no longer exist");
  await expect(submit(4, ["{"])).rejects.toThrow("can't be stored");
  expect(await nora.query(api.loanNotes.getSteps, { id, version: 2 })).toEqual({
    steps: [step("b"), step("c")],
    clientIds: ["nora", "caleb"],
  });
  // The same loan, as other screens spell it.
  expect(await read(id.replace(/-0+/, "-"))).toEqual({ content: CONTENT, version: 1, latest: 4 });
});

test("the stored text only gets newer, and may be longer than a row", async () => {
  const { submit, store, read } = await openNotes();
  const long = JSON.stringify({ type: "doc", text: "🙂 заметка ".repeat(100_000) });
  await store(1);
  await store(1);
  await expect(store(1, long)).rejects.toThrow("just begun");
  await expect(store(2, long)).rejects.toThrow("no longer exist");
  await submit(1, [step(long), step("b")]);
  await store(3, long);
  await store(2);
  expect(await read()).toEqual({ content: long, version: 3, latest: 3 });
  await expect(submit(2, [])).resolves.toMatchObject({ steps: [step("b")] });
  await expect(submit(1, [])).resolves.toMatchObject({ steps: [step(long), step("b")] });
  await submit(3, [step("c")]);
  await store(4);
  expect(await read()).toEqual({ content: CONTENT, version: 4, latest: 4 });
});

test("an officer reads and writes the notes of own loans only", async () => {
  const { company, id, store } = await openNotes();
  await store(1);
  const own = await company.addLoan({ officer: "Caleb" });
  const caleb = company.as("Caleb");
  await caleb.mutation(api.loanNotes.submitSnapshot, { id: own.identifier, version: 1, content: CONTENT });
  for (const ask of [
    () => caleb.query(api.loanNotes.getSnapshot, { id }),
    () => caleb.query(api.loanNotes.latestVersion, { id }),
    () => caleb.query(api.loanNotes.getSteps, { id, version: 0 }),
    () => caleb.mutation(api.loanNotes.submitSnapshot, { id, version: 2, content: CONTENT }),
    () => caleb.mutation(api.loanNotes.submitSteps, { id, version: 1, clientId: 1, steps: [step("a")] }),
  ])
    await expect(ask()).rejects.toThrow("Loan not found.");
});
