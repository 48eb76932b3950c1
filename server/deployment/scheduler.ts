import type { CronJob, Crons } from "convex/server";
import type { JSONValue } from "convex/values";
import { nextTime } from "./cron-time";
import type { Document } from "./document";
import type { FoundFunction } from "./functions";
import type { Outcome, Runtime } from "./runtime";
import type { Change } from "./store";
import type { Table } from "./table";

/** Timers stand still while the machine sleeps, so none waits longer than this. */
const LONGEST_WAIT_MS = 30_000;
/** A job planned within this time was meant to follow its cause; later ones may be meant for a time of day. */
const SOON_MS = 600_000;
const HOUR_MS = 3600 * 1000;
/**
 * All jobs are in memory, and each window with an open loan plans and cancels one every ten seconds, so done ones are
 * soon forgotten.
 */
const KEEP_DONE_MS = HOUR_MS;
/** An administrator may ask what went wrong last week. */
const KEEP_FAILED_MS = 7 * 24 * HOUR_MS;
/** The most jobs that are forgotten in one transaction: other calls wait meanwhile. */
const FORGOTTEN_AT_ONCE = 2000;
/** When many jobs are due at once, the rest wait here and not in front of members' calls. */
const TRANSACTIONS_AT_ONCE = 4;
/** Actions mostly wait for outside services. */
const ACTIONS_AT_ONCE = 32;

type JobState = { kind: "pending" | "inProgress" | "success" | "canceled" } | { kind: "failed"; error: string };

interface Job {
  name: string;
  args: JSONValue[];
  scheduledTime: number;
  completedTime?: number;
  state: JobState;
}

/** Runs scheduled functions at their time, and the regular ones of the module `crons`. */
export class Scheduler {
  private readonly runtime: Runtime;
  /** Times of the jobs that wait, by their ids. */
  private readonly waiting = new Map<string, number>();
  private readonly crons: Record<string, CronJob>;
  private readonly transactions = new Lane(TRANSACTIONS_AT_ONCE);
  private readonly actions = new Lane(ACTIONS_AT_ONCE);
  private timer: NodeJS.Timeout | undefined;
  /** When the timer fires, by the process's own clock: the system's clock can be set, and jumps after each sleep. */
  private next = Infinity;
  private nextTidying = 0;
  /** The latest time that the system's clock has shown, also before this start. */
  private lastNow: number;
  private isStopped = false;

  private constructor(runtime: Runtime, crons: Record<string, CronJob>) {
    this.runtime = runtime;
    this.crons = crons;
    this.lastNow = Number(runtime.store.timestamp / 1_000_000n);
  }

  static async start(runtime: Runtime): Promise<Scheduler> {
    const crons = (await runtime.functions.module("crons"))?.default as Crons | undefined;
    const scheduler = new Scheduler(runtime, crons?.crons ?? {});
    runtime.onCommit((changes) => scheduler.notice(changes));
    await runtime.change(() => {
      scheduler.resumeJobs();
      scheduler.enterCrons();
    });
    scheduler.plan();
    return scheduler;
  }

  stop(): void {
    this.isStopped = true;
    clearTimeout(this.timer);
  }

  private get jobs(): Table {
    return this.runtime.store.table("_scheduled_functions");
  }

  private get cronRows(): Table {
    return this.runtime.store.table("_crons");
  }

  private resumeJobs(): void {
    for (const document of [...this.jobs.documents.values()]) {
      const { state, scheduledTime } = jobOf(document);
      if (state.kind === "pending") this.waiting.set(document.id, scheduledTime);
      // An action may have stopped anywhere. Its function knows whether it may be repeated.
      else if (state.kind === "inProgress")
        this.finish(document.id, { kind: "failed", error: "The deployment stopped." });
    }
    this.followClock();
  }

  /** What was due while the machine was off runs once at the next start. */
  private enterCrons(): void {
    const { store } = this.runtime;
    const known = new Map([...this.cronRows.documents.values()].map((row) => [row.value.name as string, row]));
    for (const [name, { schedule }] of Object.entries(this.crons)) {
      const row = known.get(name);
      known.delete(name);
      const text = JSON.stringify(schedule);
      if (row?.value.schedule === text) continue;
      const fields = { name, schedule: text, nextTime: nextTime(schedule, Date.now()), jobId: null };
      if (row) store.replace(this.cronRows, row, fields);
      else store.insert("_crons", fields);
    }
    for (const row of known.values()) store.remove(this.cronRows, row);
  }

  private notice(changes: Change[]): void {
    const changed = changes.filter(({ table }) => table === this.jobs);
    if (changed.length > 0) this.followClock();
    for (const { before, after } of changed) {
      if (after && jobOf(after).state.kind === "pending") this.wait(after.id, jobOf(after).scheduledTime);
      else this.waiting.delete((before ?? after)!.id);
    }
  }

  /** After the clock is set back, jobs that were due soon would wait until it shows that time again. */
  private followClock(): void {
    const now = Date.now();
    if (now < this.lastNow - 1000) {
      for (const [id, time] of this.waiting) {
        const created = this.jobs.documents.get(id)?.value._creationTime as number;
        const delay = time - created;
        if (created > now && delay >= 0 && delay < SOON_MS) this.waiting.set(id, now + delay);
      }
    }
    this.lastNow = now;
  }

  private wait(id: string, time: number): void {
    this.waiting.set(id, time);
    this.wakeAt(time);
  }

  private plan(): void {
    let next = Date.now() + LONGEST_WAIT_MS;
    for (const time of this.waiting.values()) next = Math.min(next, time);
    for (const row of this.cronRows.documents.values()) next = Math.min(next, row.value.nextTime as number);
    this.wakeAt(next);
  }

  private wakeAt(time: number): void {
    const wait = time - Date.now();
    const next = performance.now() + wait;
    if (this.isStopped || next >= this.next) return;
    clearTimeout(this.timer);
    this.next = next;
    this.timer = setTimeout(() => {
      this.next = Infinity;
      void this.runDue().catch(this.report);
    }, wait);
  }

  private async runDue(): Promise<void> {
    this.followClock();
    const now = Date.now();
    if ([...this.cronRows.documents.values()].some((row) => this.isOff(row, now))) {
      await this.runtime.change(() => this.startCrons(now), true);
    }
    if (now > this.nextTidying) {
      this.nextTidying = now + HOUR_MS;
      await this.runtime.change(() => this.tidy(now), true);
    }
    const due = [...this.waiting].filter(([, time]) => time <= now).sort((a, b) => a[1] - b[1]);
    for (const [id] of due) {
      this.waiting.delete(id);
      const document = this.jobs.documents.get(id);
      const found = document && (await this.findFunction(jobOf(document).name));
      const lane = found?.kind === "action" ? this.actions : this.transactions;
      lane.add(() => this.run(id).catch((error) => this.postpone(id, error)));
    }
    this.plan();
  }

  private async findFunction(path: string): Promise<FoundFunction | null> {
    return Promise.resolve(this.runtime.functions.find(path)).catch(() => null);
  }

  /** The function didn't fail but its surroundings did, such as the disk: a later try may succeed. */
  private postpone(id: string, error: unknown): void {
    this.report(error);
    const document = this.jobs.documents.get(id);
    if (document && jobOf(document).state.kind === "pending") this.wait(id, Date.now() + LONGEST_WAIT_MS);
  }

  private tidy(now: number): void {
    this.runtime.forgetOldRequests();
    let left = FORGOTTEN_AT_ONCE;
    for (const document of [...this.jobs.documents.values()]) {
      const { state, completedTime = Infinity } = jobOf(document);
      if (completedTime >= now - (state.kind === "failed" ? KEEP_FAILED_MS : KEEP_DONE_MS)) continue;
      if (left === 0) {
        // The others follow with the next jobs.
        this.nextTidying = now;
        return;
      }
      this.runtime.store.remove(this.jobs, document);
      left -= 1;
    }
  }

  private readonly report = (error: unknown): void => {
    if (!this.isStopped) console.error("A scheduled function couldn't be run.", error);
  };

  /** Due, or planned later than it could be: then the clock has been set back. */
  private isOff({ value }: Document, now: number): boolean {
    const { name, nextTime: time } = value as { name: string; nextTime: number };
    return time <= now || time > nextTime(this.crons[name]!.schedule, now);
  }

  private startCrons(now: number): void {
    const { store } = this.runtime;
    for (const row of this.cronRows.documents.values()) {
      if (!this.isOff(row, now)) continue;
      const { name, nextTime: time, jobId } = row.value as { name: string; nextTime: number; jobId: string | null };
      const { name: path, args, schedule } = this.crons[name]!;
      const last = jobId === null ? undefined : this.jobs.documents.get(jobId);
      // A run that takes longer than the interval is not joined by a second one.
      const isBusy = last !== undefined && ["pending", "inProgress"].includes(jobOf(last).state.kind);
      const job = { name: path, args, scheduledTime: now, state: { kind: "pending" } };
      store.replace(this.cronRows, row, {
        name,
        schedule: JSON.stringify(schedule),
        nextTime: Math.max(nextTime(schedule, Math.min(time, now)), nextTime(schedule, now - 1000)),
        jobId: isBusy || time > now ? jobId : store.insert("_scheduled_functions", job),
      });
    }
  }

  private async run(id: string): Promise<void> {
    const { runtime } = this;
    const isPending = () => {
      const document = this.jobs.documents.get(id);
      return document !== undefined && jobOf(document).state.kind === "pending";
    };
    const document = this.jobs.documents.get(id);
    if (!document) return;
    const { name: path, args } = JSON.parse(document.text) as Pick<Job, "name" | "args">;
    const call = { path, args: args[0] ?? {}, identity: null, mayCallInternal: true, isJob: true };
    if ((await this.findFunction(path))?.kind === "action") {
      const isStarted = await runtime.change(() => isPending() && this.finish(id, { kind: "inProgress" }), true);
      if (!isStarted) return;
      const outcome = await runtime.action(call);
      await runtime.change(() => this.finish(id, stateAfter(outcome)), true);
    } else {
      // The job is done with the very transaction that does it, so that it never runs twice.
      await runtime.exclusive(async () => {
        if (!isPending()) return;
        const outcome = await runtime.runMutation(call, { beforeCommit: () => this.finish(id, { kind: "success" }) });
        if (outcome.success) return;
        if (outcome.isUnstored) throw new Error(outcome.message);
        runtime.apply(() => this.finish(id, stateAfter(outcome)));
      }, true);
    }
  }

  private finish(id: string, state: JobState): boolean {
    const document = this.jobs.documents.get(id);
    if (!document) return false;
    const job = JSON.parse(document.text) as Record<string, JSONValue>;
    if (state.kind !== "inProgress") job.completedTime = Date.now();
    this.runtime.store.replace(this.jobs, document, { ...job, state: { ...state } });
    return true;
  }
}

/** Runs a few tasks at a time and the others after them, in their order. */
class Lane {
  private readonly tasks: (() => Promise<void>)[] = [];
  private readonly width: number;
  private running = 0;

  constructor(width: number) {
    this.width = width;
  }

  add(task: () => Promise<void>): void {
    this.tasks.push(task);
    if (this.running < this.width) void this.run();
  }

  private async run(): Promise<void> {
    this.running++;
    for (let task = this.tasks.shift(); task; task = this.tasks.shift()) await task();
    this.running--;
  }
}

function stateAfter(outcome: Outcome): JobState {
  return outcome.success ? { kind: "success" } : { kind: "failed", error: outcome.message };
}

function jobOf(document: Document): Job {
  return document.value as unknown as Job;
}
