import { setTimeout as pause } from "node:timers/promises";
import type { JSONValue } from "convex/values";
import type { WebSocket } from "ws";
import { nobody, type Caller, type Gate } from "./auth";
import { NotLoaded } from "./loader";
import type { KeyMemory, ReadSet } from "./read";
import type { Failure, MutationOutcome, Outcome, QueryRun, Runtime } from "./runtime";
import type { Change } from "./store";

const LONGEST_PAUSE_MS = 250;
/** Messages of one client that may wait for their turn, and bytes that it may leave unread. */
const MOST_WAITING = 1000;
const MOST_UNREAD = 1 << 20;

const REPEAT_REFUSAL_MS = 1000;

interface LiveQuery {
  path: string;
  args: JSONValue;
  journal: string | null;
  /** Null until the first run, and again when its data or the caller have changed. */
  reads: ReadSet | null;
  /** What the client knows. */
  sent: string | null;
}

interface Version {
  querySet: number;
  identity: number;
  ts: bigint;
}

type ClientMessage =
  | { type: "Connect"; sessionId: string; connectionCount?: number }
  | {
      type: "Authenticate";
      tokenType: "User" | "Admin" | "None";
      value: string;
      baseVersion: number;
      impersonating?: Record<string, JSONValue>;
    }
  | { type: "ModifyQuerySet"; newVersion: number; modifications: QueryModification[] }
  | { type: "Mutation" | "Action"; requestId: number; udfPath: string; args: JSONValue[] }
  | { type: "Event" };

type QueryModification =
  | { type: "Add"; queryId: number; udfPath: string; args: JSONValue[]; journal?: string | null }
  | { type: "Remove"; queryId: number };

/** One client's live connection: its caller, its queries and what it has been told about them. */
export class Connection {
  private readonly socket: WebSocket;
  private readonly runtime: Runtime;
  private readonly gate: Gate;
  private readonly queries = new Map<number, LiveQuery>();
  private version: Version = { querySet: 0, identity: 0, ts: 0n };
  private caller: Caller = nobody;
  /** Chosen by the client, which names its calls by it. */
  private sessionId: string | null = null;
  private work: Promise<unknown> = Promise.resolve();
  private waiting = 0;
  /**
   * Set until a client that has reconnected has sent its queries again. It drops all results with the first transition,
   * which must therefore bring everything: an edit made while results are missing would count as an edit of older ones.
   */
  private isReturning = false;
  /** What the first transition tells besides. */
  private untold: Partial<Version> = {};
  private isPlanned = false;
  private nextUpdate = 0;
  /** When the client last heard that its token ran out; nothing is done until it comes with a new one. */
  private refusedAt = 0;

  constructor(socket: WebSocket, runtime: Runtime, gate: Gate) {
    this.socket = socket;
    this.runtime = runtime;
    this.gate = gate;
    // Tokens are checked asynchronously, but each message counts on all earlier ones.
    socket.on("message", (data: Buffer) => {
      if (++this.waiting === MOST_WAITING) socket.pause();
      this.work = this.work
        .then(() => this.receive(data))
        .catch((error) => this.fail(error))
        .finally(() => --this.waiting === 0 && socket.resume());
    });
    socket.on("close", () => this.queries.clear());
  }

  /** Marks the live queries that a commit has outdated. */
  notice(changes: Change[], keys: KeyMemory): void {
    try {
      let isOutdated = false;
      for (const query of this.queries.values()) {
        if (!query.reads?.isTouchedBy(changes, keys)) continue;
        query.reads = null;
        isOutdated = true;
      }
      if (isOutdated) this.planUpdate();
    } catch (error) {
      // The client reconnects and reads everything anew.
      this.fail(error);
    }
  }

  close(): void {
    this.socket.terminate();
  }

  private async receive(data: Buffer): Promise<void> {
    await this.untilRead();
    if (this.socket.readyState !== this.socket.OPEN) return;
    const message = JSON.parse(data.toString()) as ClientMessage;
    if (message.type === "Authenticate") return this.authenticate(message);
    if (this.refuseExpired()) return;
    switch (message.type) {
      case "Connect":
        this.sessionId = message.sessionId;
        this.isReturning = (message.connectionCount ?? 0) > 0;
        return;
      case "ModifyQuerySet":
        return this.modifyQueries(message.newVersion, message.modifications);
      case "Mutation":
        return this.mutate(message.requestId, message.udfPath, message.args[0]!);
      case "Action":
        this.session();
        void this.act(message.requestId, message.udfPath, message.args[0]!);
        return;
      case "Event":
        return;
      default:
        message satisfies never;
    }
  }

  private async authenticate(message: Extract<ClientMessage, { type: "Authenticate" }>): Promise<void> {
    const { baseVersion, tokenType, value } = message;
    const before = this.caller;
    try {
      if (tokenType === "None") this.caller = nobody;
      else if (tokenType === "Admin") this.caller = this.gate.admin(value, message.impersonating);
      else this.caller = await this.gate.member(value);
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      this.send({ type: "AuthError", error: reason, baseVersion, authUpdateAttempted: true });
      return;
    }
    // Clients bring a fresh token for the same member at every start; the results stay as they are.
    if (personOf(before) !== personOf(this.caller)) for (const query of this.queries.values()) query.reads = null;
    this.untold = { ...this.untold, identity: baseVersion + 1 };
    // Its queries follow at once.
    if (!this.isReturning) await this.update({});
  }

  private async modifyQueries(querySet: number, modifications: QueryModification[]): Promise<void> {
    const removed: number[] = [];
    for (const modification of modifications) {
      if (modification.type === "Remove") {
        this.queries.delete(modification.queryId);
        removed.push(modification.queryId);
      } else {
        const { queryId, udfPath, args, journal = null } = modification;
        this.queries.set(queryId, { path: udfPath, args: args[0]!, journal, reads: null, sent: null });
      }
    }
    await this.update({ querySet }, removed);
    this.isReturning = false;
  }

  private async mutate(requestId: number, path: string, args: JSONValue): Promise<void> {
    const { identity, isAdmin } = this.caller;
    // An answer that was stored is for the same person and the same function only.
    const sessionId = JSON.stringify([this.session(), identity?.tokenIdentifier ?? isAdmin, path]);
    const request = { sessionId, requestId };
    // The client shows its own change as done with the next transition, so one follows in any case.
    await this.runtime.mutation({ path, args, identity, mayCallInternal: isAdmin }, { request }, (outcome) => {
      this.respond("MutationResponse", requestId, outcome);
      if (outcome.success) this.planUpdate();
    });
  }

  private session(): string {
    if (!this.sessionId) throw new Error("The client calls a function before it has said who it is.");
    return this.sessionId;
  }

  private async act(requestId: number, path: string, args: JSONValue): Promise<void> {
    const { identity, isAdmin } = this.caller;
    const outcome = await this.runtime.action({ path, args, identity, mayCallInternal: isAdmin });
    this.respond("ActionResponse", requestId, outcome);
  }

  private respond(type: string, requestId: number, outcome: Outcome | MutationOutcome): void {
    if (!outcome.success) {
      const { errorMessage, ...data } = errorFields(outcome);
      this.send({ type, requestId, success: false, result: errorMessage, ...data, logLines: [] });
      return;
    }
    const ts = "timestamp" in outcome ? { ts: encodeTimestamp(outcome.timestamp) } : {};
    const head = JSON.stringify({ type, requestId, success: true, ...ts, logLines: [] });
    this.sendText(`${head.slice(0, -1)},"result":${outcome.result}}`);
  }

  /** A client that causes or follows many changes gets them in groups, and takes at most half of the time. */
  private planUpdate(): void {
    if (this.isPlanned) return;
    this.isPlanned = true;
    const wait = this.nextUpdate - performance.now();
    if (wait > 0) setTimeout(() => void this.follow(), wait);
    else setImmediate(() => void this.follow());
  }

  private async follow(): Promise<void> {
    await this.untilRead();
    this.isPlanned = false;
    if (this.isReturning) return;
    const start = performance.now();
    await this.update({}).catch((error) => this.fail(error));
    const end = performance.now();
    this.nextUpdate = end + Math.min(end - start, LONGEST_PAUSE_MS);
  }

  /** Brings the whole query set to the present state of the data, and the client with it. */
  private update(told: Partial<Version>, removed: number[] = []): Promise<void> {
    const modifications = removed.map((queryId) => JSON.stringify({ type: "QueryRemoved", queryId }));
    // After a lost connection all windows return at once, each with all its queries: other calls run between them.
    return this.runtime.exclusive(async () => {
      const changed = { ...this.untold, ...told };
      if (this.socket.readyState !== this.socket.OPEN || (!changed.identity && this.refuseExpired())) return;
      for (const [queryId, query] of this.queries) {
        if (query.reads) continue;
        const modification = await this.run(queryId, query);
        if (modification) modifications.push(modification);
      }
      const startVersion = encodeVersion(this.version);
      this.untold = {};
      this.version = { ...this.version, ...changed, ts: this.runtime.store.timestamp };
      const head = { type: "Transition", startVersion, endVersion: encodeVersion(this.version), clientClockSkew: 0 };
      this.sendText(`${JSON.stringify(head).slice(0, -1)},"modifications":[${modifications.join()}]}`);
    }, this.isReturning);
  }

  /**
   * A page that has stood still for hours gets the latest state once it reads again, and fills no memory until then.
   */
  private async untilRead(): Promise<void> {
    while (this.socket.bufferedAmount > MOST_UNREAD && this.socket.readyState === this.socket.OPEN) await pause(10);
  }

  private async run(queryId: number, query: LiveQuery): Promise<string | null> {
    const { identity, isAdmin } = this.caller;
    const { path, args } = query;
    let run: QueryRun;
    try {
      run = await this.runtime.runQuery({ path, args, identity, mayCallInternal: isAdmin }, query.journal);
    } catch (error) {
      if (!(error instanceof NotLoaded) || this.isReturning) throw error;
      // The others needn't wait for it.
      error.loading.then(
        () => this.planUpdate(),
        (failure) => this.fail(failure),
      );
      return null;
    }
    query.reads = run.reads;
    query.journal = run.journal;
    const modification = toModification(queryId, run);
    if (modification === query.sent) return null;
    query.sent = modification;
    return modification;
  }

  private refuseExpired(): boolean {
    const now = Date.now();
    if (this.caller.expiry > now) return false;
    // A client that is waiting for another token doesn't listen. It gets the refusal again with its next message.
    if (Math.abs(now - this.refusedAt) < REPEAT_REFUSAL_MS) return true;
    this.refusedAt = now;
    const baseVersion = this.version.identity - 1;
    this.send({ type: "AuthError", error: "The token has expired.", baseVersion, authUpdateAttempted: false });
    return true;
  }

  private fail(error: unknown): void {
    if (this.socket.readyState !== this.socket.OPEN) return;
    console.error("A live connection failed.", error);
    this.socket.close(1011, "InternalServerError");
  }

  private send(message: object): void {
    this.sendText(JSON.stringify(message));
  }

  private sendText(text: string): void {
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(text);
  }
}

function toModification(queryId: number, { outcome, journal }: QueryRun): string {
  if (!outcome.success) {
    return JSON.stringify({ type: "QueryFailed", queryId, ...errorFields(outcome), logLines: [], journal });
  }
  const head = JSON.stringify({ type: "QueryUpdated", queryId, logLines: [], journal });
  return `${head.slice(0, -1)},"value":${outcome.result}}`;
}

/** How clients are told of a failure, over both protocols. */
export function errorFields({ message, data }: Failure): { errorMessage: string; errorData?: JSONValue } {
  if (data === undefined) return { errorMessage: `Uncaught Error: ${message}` };
  return { errorMessage: `Uncaught ConvexError: ${message}`, errorData: data };
}

function personOf({ identity, isAdmin }: Caller): string {
  if (!identity) return String(isAdmin);
  const { iat: _iat, exp: _exp, nbf: _nbf, jti: _jti, ...person } = identity;
  return JSON.stringify([isAdmin, person]);
}

function encodeVersion(version: Version) {
  return { ...version, ts: encodeTimestamp(version.ts) };
}

export function encodeTimestamp(timestamp: bigint): string {
  const bytes = Buffer.alloc(8);
  bytes.writeBigUInt64LE(timestamp);
  return bytes.toString("base64");
}
