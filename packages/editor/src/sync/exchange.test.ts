import { getSchema } from "@tiptap/core";
import { closeHistory, history, undo } from "@tiptap/pm/history";
import type { Node } from "@tiptap/pm/model";
import { EditorState, type Transaction } from "@tiptap/pm/state";
import { api } from "@velto/backend/convex/_generated/api";
import { addOrganization, startBackend } from "@velto/backend/convex/lib/fixture.support";
import { dice } from "@velto/utils/testing/dice";
import { collab, getVersion, sendableSteps } from "prosemirror-collab";
import { beforeEach, expect, test } from "vitest";
import { getEditorKit } from "../editor-kit";
import { _flushPendingSteps, doSync, type SyncClient, type SyncedEditor } from "./exchange";
import { confirmedText, sendUnsentText, type UnsentText, unsentText } from "./unsent-text";
import { wholeText } from "./whole-text";

const schema = getSchema(getEditorKit({ enableEmoticons: true }));
const EMPTY = { type: "doc", content: [{ type: "paragraph" }] };
const INITIAL = { content: EMPTY, version: 1, needsCreation: true };

/** An editor without a window. */
class Writer implements SyncedEditor {
  state = EditorState.create({
    doc: schema.nodeFromJSON(EMPTY),
    plugins: [history({ newGroupDelay: 0 }), collab({ version: 1 }), confirmedText()],
  });
  isDestroyed = false;
  view = { dispatch: (change: Transaction) => void (this.state = this.state.apply(change)) };
  text = () => this.state.doc.textBetween(0, this.state.doc.content.size, "\n");
  type(text: string, at = this.state.doc.content.size - 1) {
    this.view.dispatch(this.state.tr.insertText(text, at));
  }
}

let id: string;
let server: SyncClient;
let latest: () => Promise<number | null>;

beforeEach(async () => {
  const company = await addOrganization(startBackend(), "coo", { Nora: "admin" });
  const nora = company.as("Nora");
  id = (await company.addLoan()).identifier;
  server = nora as unknown as SyncClient;
  latest = () => nora.query(api.loanNotes.latestVersion, { id });
});

const sync = async (writer: Writer, client = server) =>
  doSync(writer, client, api.loanNotes, id, await latest(), INITIAL);

/** Typing, deleting, splitting, bold text and headings, anywhere in the document. */
function change(writer: Writer, random: (limit: number) => number): void {
  const { doc, tr } = writer.state;
  const places: number[] = [];
  doc.descendants((node: Node, pos) => {
    if (node.isTextblock) for (let at = 0; at <= node.content.size; at++) places.push(pos + 1 + at);
  });
  const from = places[random(places.length)]!;
  const to = Math.min(from + random(6), doc.resolve(from).end());
  const kind = random(12);
  if (kind < 7) tr.insertText(String.fromCodePoint(97 + random(26)).repeat(1 + random(3)), from);
  else if (kind < 9) tr.delete(from, to);
  else if (kind < 10) tr.split(from);
  else if (kind < 11) tr.addMark(from, to, schema.mark("bold"));
  else tr.setBlockType(from, from, schema.nodes.heading!, { level: 1 + random(3) });
  if (tr.docChanged) writer.view.dispatch(tr);
}

test("three writers end with the same notes, whatever the order and however often the line breaks", async () => {
  const random = dice(7).below;
  const writers = [new Writer(), new Writer(), new Writer()];
  // Every seventh answer is lost, half of them after the change was stored.
  const shaky: SyncClient = {
    query: (...call) => server.query(...call),
    mutation: async (...call) => {
      const broken = random(7) === 0;
      if (broken && random(2) === 0) throw new Error("Connection lost");
      const answer = await server.mutation(...call);
      if (broken) throw new Error("Connection lost");
      return answer;
    },
  };
  await sync(writers[0]!);
  for (let round = 0; round < 150; round++) {
    for (const writer of writers) for (let count = random(12); count > 0; count--) change(writer, random);
    const due = writers.filter(() => random(3) > 0);
    await Promise.all(due.map((writer) => sync(writer, shaky).catch(() => {})));
  }
  for (const writer of [...writers, ...writers]) await sync(writer);
  const [first, ...others] = writers.map(({ state }) => state.doc.toJSON() as unknown);
  for (const other of others) expect(other).toEqual(first);
  expect(writers[0]!.state.doc.content.size).toBeGreaterThan(300);
  // A colleague who opens the notes now reads the same text.
  const late = new Writer();
  await sync(late);
  expect(late.state.doc.toJSON()).toEqual(first);
});

test("what was written before the program ended comes to the notes once, beside what others have written since", async () => {
  const [nora, caleb] = [new Writer(), new Writer()];
  nora.type("Rate locked.");
  await sync(nora);
  await sync(caleb);
  caleb.type(" Appraisal ordered.");
  // Her editor receives it, and goes on offline.
  nora.type("Called Ada. ", 1);
  await sync(caleb);
  await sync(nora, { ...server, mutation: () => Promise.reject(new Error("Connection lost")) } as SyncClient).catch(
    () => {},
  );
  nora.type("Twice. ", 1);
  const kept = JSON.stringify(unsentText(nora.state));
  const failures: string[] = [];
  const send = () =>
    sendUnsentText(server, api.loanNotes, id, JSON.parse(kept) as UnsentText, schema, (_, words) =>
      failures.push(words),
    );
  await send();
  await send();
  await sync(caleb);
  expect([caleb.text(), failures]).toEqual(["Twice. Called Ada. Rate locked. Appraisal ordered.", []]);
});

test("undo takes back one's own words only", async () => {
  const [nora, caleb] = [new Writer(), new Writer()];
  nora.type("Rate locked.");
  await sync(nora);
  await sync(caleb);
  caleb.type(" Appraisal ordered.");
  nora.type("Called Ada. ", 1);
  await sync(caleb);
  await sync(nora);
  expect(nora.text()).toBe("Called Ada. Rate locked. Appraisal ordered.");
  undo(nora.state, nora.view.dispatch);
  undo(nora.state, nora.view.dispatch);
  expect(nora.text()).toBe(" Appraisal ordered.");
  await sync(nora);
  await sync(caleb);
  expect(caleb.text()).toBe(nora.text());
});

test("two who type at the same spot get their words in whole", async () => {
  const writers = [new Writer(), new Writer()] as const;
  const texts = ["Rate locked until May.", "appraisal is ordered"];
  await sync(writers[0]);
  for (let index = 0; index < 30; index++) {
    for (const [which, writer] of writers.entries()) {
      const letter = texts[which]![index];
      if (letter) writer.view.dispatch(writer.state.tr.insertText(letter));
    }
    await Promise.all(writers.map((writer) => sync(writer)));
  }
  await sync(writers[0]);
  expect(writers[0].text()).toBe(writers[1].text());
  for (const text of texts) expect(writers[0].text()).toContain(text);
});

test("a paragraph written without a connection survives a colleague who deleted its place", async () => {
  const [nora, caleb] = [new Writer(), new Writer()];
  nora.type("Old plan.");
  nora.view.dispatch(nora.state.tr.split(10));
  await sync(nora);
  await sync(caleb);
  const end = caleb.state.doc.firstChild!.nodeSize - 1;
  let place = end;
  for (const letter of " Dana called: sells first.") caleb.type(letter, place++);
  // The writer reads the sentence again and puts in what is missing.
  place = end + " Dana called: ".length;
  for (const letter of "she ") caleb.type(letter, place++);
  nora.view.dispatch(nora.state.tr.delete(0, nora.state.doc.firstChild!.nodeSize));
  nora.type("New plan.");
  await sync(nora);
  await sync(caleb);
  await sync(nora);
  expect(nora.text()).toBe("Dana called: she sells first.\nNew plan.");
  expect(caleb.text()).toBe(nora.text());
});

test("a long absence is sent in batches and caught up in parts", async () => {
  const [nora, caleb] = [new Writer(), new Writer()];
  const sent: number[] = [];
  const counting = {
    ...server,
    mutation: (reference: never, args: { steps?: string[] }) => {
      if (args.steps) sent.push(args.steps.length);
      return server.mutation(reference, args as never);
    },
  } as unknown as SyncClient;
  for (let count = 0; count < 4500; count++) nora.type("n");
  await sync(nora, counting);
  expect(sent).toEqual([1000, 1000, 1000, 1000, 500]);
  await sync(caleb);
  expect(caleb.text()).toBe("n".repeat(4500));
  expect(getVersion(caleb.state)).toBe(4501);
});

test("what a closed editor had left is handed over, unless the server refuses", async () => {
  const [nora, caleb] = [new Writer(), new Writer()];
  await sync(nora);
  caleb.type("Caleb was here. ");
  await sync(caleb);
  nora.type("So was Nora.");
  expect(await _flushPendingSteps(server, api.loanNotes, id, nora.state)).toBe("flushed");
  await sync(caleb);
  expect(caleb.text()).toBe("So was Nora.Caleb was here. ");

  const away = { ...server, mutation: () => Promise.reject(new Error("Connection lost")) };
  expect(await _flushPendingSteps(away, api.loanNotes, id, nora.state)).toBe("gave-up");
  const busy = {
    ...server,
    mutation: () => Promise.resolve({ status: "needs-rebase", steps: [REPLACED], clientIds: ["x"] }),
  };
  expect(await _flushPendingSteps(busy as unknown as SyncClient, api.loanNotes, id, nora.state)).toBe("gave-up");
  // An answer that brings nothing would be asked for again without end.
  const empty = { ...server, mutation: () => Promise.resolve({ status: "needs-rebase", steps: [], clientIds: [] }) };
  await expect(doSync(nora, empty as unknown as SyncClient, api.loanNotes, id, 1, INITIAL)).rejects.toThrow("refused");
  expect(sendableSteps(nora.state)?.steps).toHaveLength(1);
  await expect(doSync(nora, server, api.loanNotes, id, null, { ...INITIAL, version: 2 })).rejects.toThrow(
    "Syncing a document that doesn't exist server-side",
  );
});

const REPLACED = JSON.stringify({
  stepType: "replace",
  from: 1,
  to: 1,
  slice: { content: [{ type: "text", text: "x" }] },
});

test("undoing the deletion of all text leaves what a colleague has written since", async () => {
  const [first, second] = [new Writer(), new Writer()];
  const both = async () => {
    for (const writer of [first, second, first]) await sync(writer);
  };
  first.type("Old plan");
  first.view.dispatch(first.state.tr.split(9));
  first.type("Second line");
  await both();
  first.view.dispatch(closeHistory(first.state.tr.setSelection(wholeText(first.state.doc)!).deleteSelection()));
  await both();
  second.type("Borrower called");
  await both();
  undo(first.state, first.view.dispatch);
  await both();
  for (const writer of [first, second])
    for (const words of ["Old plan", "Second line", "Borrower called"]) expect(writer.text()).toContain(words);
});
