/*
 * Answers the calls that a running function makes, by looking up the call's name in a table of
 * handlers. The platform object takes the current frame, checks that it still runs, parses the
 * arguments and passes them on. Asynchronous calls first wait for a nested function of the same
 * frame, then perform picks the table by the frame's kind: queries and mutations work on the store
 * within their transaction, while an action's writes go through the runtime as changes of their
 * own. Handlers share the frame with its streams and page rows, and the execution with its reads,
 * tally and journal.
 */
import { Buffer } from "node:buffer";
import type { JSONValue } from "convex/values";
import { defineInside, restrictTransactions } from "./call-globals";
import type { Document } from "./document";
import { answer, checkRunning, currentFrame, type Frame } from "./frame";
import type { FunctionKind } from "./functions";
import { shortenReads } from "./short-reads";
import { readPage, Stream, type PageRequest, type QueryJson } from "./read";
import type { Outcome } from "./runtime";

/**
 * The calls by which the `convex` package reaches the deployment from inside a function. Arguments and answers are
 * JSON text.
 */
interface Platform {
  syscall(name: string, args: string): string;
  asyncSyscall(name: string, args: string): Promise<string>;
  jsSyscall(name: string, args: Record<string, unknown>): unknown;
}

// oxlint-disable-next-line typescript/no-explicit-any -- each call has arguments of its own, written by the package
type Args = any;
type Fields = Record<string, JSONValue>;

/**
 * Answered without a promise, in queries and mutations. An action is refused before its call runs.
 */
const syncCalls: Record<string, (frame: Frame, args: Args) => string> = {
  "1.0/queryStream": (frame, { query }: { query: QueryJson }) => {
    // The size serves as the next id: 0 for the first stream, 1 for the second. This holds because
    // queryCleanup leaves the map alone. If it deleted stream 0 while 1 was open, the next stream
    // would get id 1 and displace the open one.
    const queryId = frame.streams.size;
    frame.streams.set(queryId, new Stream(storeOf(frame), query, frame.execution));
    return JSON.stringify({ queryId });
  },
  "1.0/queryCleanup": () => "{}",
  "1.0/db/normalizeId": (frame, { table, idString }) =>
    JSON.stringify({ id: storeOf(frame).tableOf(idString) === table ? idString : null }),
};

const databaseCalls: Record<string, (frame: Frame, args: Args) => string> = {
  "1.0/get": (frame, { id, table, isSystem }) => {
    const name = tableOfId(frame, id, table);
    const { reads, tally } = frame.execution;
    // Noted before the row is looked up, so that an answer of null also counts as having read this
    // id.
    reads?.ids.add(id);
    tally.add("database queries");
    // The leading underscore must agree with isSystem: asking for a row of "_storage" with
    // isSystem false throws and points to db.system.
    if (name.startsWith("_") !== isSystem)
      throw new Error(`Rows of "${name}" are read by ${isSystem ? "db" : "db.system"}.`);
    const document = storeOf(frame).get(id);
    if (document) tally.addRead(document.length);
    return document?.text ?? "null";
  },
  "1.0/queryStreamNext": (frame, { queryId }) => {
    // The id must come from queryStream in the same frame, since other frames count from 0 as
    // well.
    const document = frame.streams.get(queryId)!.next();
    // The row's text is JSON already and goes in as it is, which saves parsing and writing it
    // again.
    return document ? `{"done":false,"value":${document.text}}` : '{"done":true,"value":null}';
  },
  "1.0/queryPage": (frame, request: PageRequest) => {
    if (frame.pageRows) throw new Error("A function can read only one page with .paginate().");
    const { execution } = frame;
    const { seal, store } = execution.runtime;
    const { rows, ...page } = readPage(store, request, seal, execution);
    execution.journal = page.continueCursor;
    // The rows stay on the frame and the answer carries an empty page. Being set, the field also
    // makes a second page in the same frame fail.
    frame.pageRows = rows;
    return JSON.stringify({ ...page, page: [] });
  },
};

/**
 * Open to mutations in full. Actions reach those whose names start with "1.0/storage", through
 * changeFromAction.
 */
const writeCalls: Record<string, (frame: Frame, args: Args) => string> = {
  "1.0/insert": (frame, { table, value }) => JSON.stringify({ _id: storeOf(frame).insert(table, value) }),
  "1.0/shallowMerge": (frame, { id, table, value }: { id: string; table?: string; value: Fields }) => {
    const { before, owner } = ownRow(frame, id, table);
    // Merges the top level only: {a: 1, b: {c: 1, d: 2}} with {b: {c: 3}} gives {a: 1, b: {c: 3}},
    // without d.
    const merged = { ...(JSON.parse(before.text) as Fields), ...value };
    for (const [name, entry] of Object.entries(value)) {
      // JSON has no undefined, so an object with the key "$undefined" stands for it and removes
      // the field. Null is sorted out first, because "in" throws on it and null is a value to be
      // kept.
      if (entry !== null && typeof entry === "object" && "$undefined" in entry) delete merged[name];
    }
    storeOf(frame).replace(owner, before, merged);
    return "{}";
  },
  "1.0/replace": (frame, { id, table, value }) => {
    const { before, owner } = ownRow(frame, id, table);
    storeOf(frame).replace(owner, before, value);
    return "{}";
  },
  "1.0/remove": (frame, { id, table }) => {
    const { before, owner } = ownRow(frame, id, table);
    storeOf(frame).remove(owner, before);
    return "{}";
  },
  "1.0/schedule": (frame, job) => {
    frame.execution.tally.add("functions scheduled");
    return JSON.stringify(schedule(frame, job));
  },
  "1.0/cancel_job": (frame, { id }) => {
    cancelJob(frame, id);
    return "{}";
  },
  "1.0/storageGenerateUploadUrl": (frame) => JSON.stringify(frame.execution.runtime.files.uploadUrl()),
  "1.0/storageDelete": (frame, { storageId }) => {
    // Uses existing instead of ownRow, which would refuse the table for its leading underscore.
    const { before, owner } = existing(frame, storageId, "_storage");
    storeOf(frame).remove(owner, before);
    return "null";
  },
};

/**
 * Looked up before the frame's kind is considered, so these work in queries, mutations and actions
 * alike.
 */
const anyCalls: Record<string, (frame: Frame, args: Args) => string | Promise<string>> = {
  "1.0/getUserIdentity": ({ execution }) => JSON.stringify(execution.identity),
  "1.0/storageGetUrl": (frame, { storageId }) => {
    frame.execution.reads?.ids.add(storageId);
    const { files } = frame.execution.runtime;
    return JSON.stringify(fileOf(frame, storageId) ? files.downloadUrl(storageId) : null);
  },
  "1.0/storageGetMetadata": (frame, { storageId }) => {
    frame.execution.reads?.ids.add(storageId);
    const file = fileOf(frame, storageId)?.value;
    if (!file) return "null";
    const { size, contentType = null } = file;
    // The row holds the hash in base64, the answer gives it in hex.
    const sha256 = Buffer.from(file.sha256 as string, "base64").toString("hex");
    return JSON.stringify({ storageId, sha256, size, contentType });
  },
};

const actionCalls: Record<string, (frame: Frame, args: Args) => Promise<string>> = {
  "1.0/actions/query": (frame, args) => callFromAction(frame, "query", args),
  "1.0/actions/mutation": (frame, args) => callFromAction(frame, "mutation", args),
  "1.0/actions/action": (frame, args) => callFromAction(frame, "action", args),
  "1.0/actions/schedule": (frame, job) => changeFromAction(frame, () => JSON.stringify(schedule(frame, job))),
  "1.0/actions/cancel_job": (frame, { id }) =>
    changeFromAction(frame, () => {
      cancelJob(frame, id);
      return "{}";
    }),
};

function changeFromAction<T>({ execution }: Frame, task: () => T): Promise<T> {
  return execution.runtime.change(task, execution.isJob);
}

/**
 * The kind is also the name of the runtime's method. Identity and isJob pass on to the called
 * function, and internal functions are allowed whatever the first caller was.
 */
async function callFromAction(frame: Frame, kind: FunctionKind, { name, args }: { name: string; args: JSONValue }) {
  const { runtime, identity, isJob } = frame.execution;
  const outcome: Outcome = await runtime[kind]({ path: name, args, identity, isJob, mayCallInternal: true });
  if (outcome.success) return outcome.result;
  // Without data the error gets no such property at all, so a failure with data can be told from
  // one without.
  throw Object.assign(new Error(outcome.message), outcome.data === undefined ? {} : { data: outcome.data });
}

/** Runs after the functions that were called before it, since each may have to undo its own writes only. */
function callNested(frame: Frame, { udfType, name, args }: { udfType: string; name: string; args: JSONValue }) {
  if (udfType === "mutation" && frame.kind !== "mutation") throw new Error("Only mutations can call mutations.");
  const kind = udfType === "mutation" ? "mutation" : "query";
  return frame.execution.runtime.runNested(frame, kind, name, args);
}

function asyncCall(frame: Frame, name: string, args: Args): string | Promise<string> {
  checkRunning(frame);
  // Starts over after the wait, because another call may have gone first. If B and C both wait for
  // nested A, B resumes and may start a nested function of its own; C then finds frame.nested set
  // again and waits for B.
  if (frame.nested) return frame.nested.then(() => asyncCall(frame, name, args));
  // What is planned must be there.
  const planned = name.endsWith("/schedule") && frame.execution.runtime.findFor((args as NewJob).name);
  // When there is nothing to wait for, the call is performed in the same turn. If the search for
  // the planned function rejects, no job is written.
  return planned instanceof Promise ? planned.then(() => perform(frame, name, args)) : perform(frame, name, args);
}

function perform(frame: Frame, name: string, args: Args): string | Promise<string> {
  const common = anyCalls[name];
  if (common) return common(frame, args);
  if (frame.kind === "action") {
    // Outside of a transaction each write is one of its own.
    const write = name.startsWith("1.0/storage") ? writeCalls[name] : undefined;
    if (write) return changeFromAction(frame, () => write(frame, args));
    const call = actionCalls[name];
    if (call) return call(frame, args);
  } else {
    if (name === "1.0/runUdf") {
      const result = callNested(frame, args);
      // Turns success and failure alike into a plain end, so that waiting calls go on after a
      // nested function failed. Its caller still learns of the failure through result.
      const settled = result.then(
        () => {},
        () => {},
      );
      frame.nested = settled.then(() => {
        frame.nested = null;
      });
      return result;
    }
    const read = databaseCalls[name];
    if (read) return answer(frame, () => read(frame, args));
    const write = frame.kind === "mutation" ? writeCalls[name] : undefined;
    if (write) return answer(frame, () => counted(frame, () => write(frame, args)));
  }
  // Known calls of the wrong kind end here too, such as "1.0/insert" in a query.
  throw new Error(`Unknown async operation ${name} in a function of kind ${frame.kind}.`);
}

/** Every version of a row counts that the call has written. */
function counted<T>(frame: Frame, write: () => T): T {
  const store = storeOf(frame);
  // Taken before the write, as the sizes are those of versions written after this point. A write
  // that throws adds nothing to the tally.
  const before = store.savepoint();
  const result = write();
  for (const bytes of store.writtenSince(before)) frame.execution.tally.addWrite(bytes);
  return result;
}

const storeOf = (frame: Frame) => frame.execution.runtime.store;

/**
 * Without an expected table any known one will do. Otherwise an id of "users" given for "tasks"
 * throws.
 */
function tableOfId(frame: Frame, id: string, expected: string | undefined): string {
  const table = storeOf(frame).tableOf(id);
  if (table === undefined || (expected !== undefined && table !== expected)) {
    throw new Error(`The text given as an id is none of ${expected ? `table "${expected}"` : "any table"}.`);
  }
  return table;
}

/** A row that a function changes by itself. Those of the system change by calls of their own. */
function ownRow(frame: Frame, id: string, expected: string | undefined) {
  const found = existing(frame, id, expected);
  if (found.owner.name.startsWith("_")) throw new Error(`Rows of "${found.owner.name}" can't be changed.`);
  return found;
}

function existing(frame: Frame, id: string, expected: string | undefined) {
  const owner = storeOf(frame).table(tableOfId(frame, id, expected));
  const before = owner.get(id);
  if (!before) throw new Error(`The document ${id} of "${owner.name}" doesn't exist.`);
  return { before, owner };
}

/**
 * Gives undefined for an id of another table instead of throwing, which lets the storage calls
 * answer null.
 */
function fileOf(frame: Frame, storageId: string): Document | undefined {
  return storeOf(frame).tableOf(storageId) === "_storage" ? storeOf(frame).get(storageId) : undefined;
}

interface NewJob {
  name: string;
  /** In seconds. */
  ts: number;
  args: JSONValue;
}

/**
 * Five years of 365 days, 157,680,000,000 milliseconds.
 */
const MOST_AHEAD_MS = 5 * 365 * 24 * 3600 * 1000;

function schedule(frame: Frame, { name, ts, args }: NewJob): string {
  // The distance counts in both directions, so a time equally far in the past is refused too.
  if (Math.abs(ts * 1000 - Date.now()) > MOST_AHEAD_MS) throw new Error(`'${name}' can't be planned for years ahead.`);
  // Seconds become milliseconds: 1700000000.5 is stored as 1700000000500. The single argument is
  // wrapped in a list.
  const job = { name, args: [args], scheduledTime: ts * 1000, state: { kind: "pending" } };
  return storeOf(frame).insert("_scheduled_functions", job);
}

/** One that is over and forgotten needs no cancelling. */
function cancelJob(frame: Frame, id: string): void {
  const owner = storeOf(frame).table(tableOfId(frame, id, "_scheduled_functions"));
  const before = owner.get(id);
  if (!before) return;
  const job = JSON.parse(before.text) as Fields & { state: { kind: string } };
  // A job that has left the pending state stays as it is, so cancelling twice keeps the first
  // completedTime.
  if (job.state.kind !== "pending") return;
  const canceled = { ...job, completedTime: Date.now(), state: { kind: "canceled" } };
  storeOf(frame).replace(owner, before, canceled);
}

/**
 * Puts the calls in place for the whole process. Other users of the same global, as tests of single functions are,
 * keep theirs: only calls from functions that this deployment runs are answered here.
 */
export async function installSyscalls(): Promise<void> {
  if (installed) return;
  // Set before the await, so that a second call in the meantime doesn't install everything again.
  installed = true;
  defineInside("Convex", () => platform);
  restrictTransactions();
  await shortenReads();
}

let installed = false;

const platform: Platform = {
  syscall(name, args) {
    const frame = currentFrame.getStore()!;
    checkRunning(frame);
    const call = syncCalls[name];
    if (!call || frame.kind === "action")
      throw new Error(`Unknown operation ${name} in a function of kind ${frame.kind}.`);
    return answer(frame, () => call(frame, JSON.parse(args)));
  },
  // Being async, it turns errors from parsing or from a frame that no longer runs into rejections
  // of the returned promise.
  async asyncSyscall(name, args) {
    return asyncCall(currentFrame.getStore()!, name, JSON.parse(args));
  },
  // Takes arguments as live values instead of JSON text, since a Blob can't be written as JSON.
  jsSyscall(name, args) {
    const frame = currentFrame.getStore()!;
    checkRunning(frame);
    const { files } = frame.execution.runtime;
    if (name === "storage/storeBlob") {
      return files.store(frame.execution.runtime, args.blob as Blob, (args.options as { sha256?: string })?.sha256);
    }
    if (name === "storage/getBlob") return files.read(fileOf(frame, args.storageId as string));
    throw new Error(`Unknown operation ${name}.`);
  },
};
