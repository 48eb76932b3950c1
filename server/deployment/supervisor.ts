import { setTimeout } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { Worker } from "node:worker_threads";
import { CallNote, type Refusal } from "./call-note";

/** How often a deployment is asked whether it still answers, and how often it may stay silent. */
const ASK_MS = 1000;
const PATIENCE = 15;
const REFUSE_MS = 10 * 60_000;
/** Keeps a deployment that breaks down again and again from taking the whole machine. */
const RESTART_MS = 200;
/** Reading large tables makes much that is forgotten at once. With less room, collecting it takes half of the time. */
const YOUNG_MB = 64;
/** Rows that give way to others have lived long. Left to itself, such garbage grows to three times of what is in use. */
const OLD_GROWTH_PERCENT = 50;

export interface WorkerSettings {
  port: number;
  note: SharedArrayBuffer;
  refusals: Refusal[];
}

/** Asks for a copy of all data, in a file of that name. */
export type CopyWish = { type: "copy"; file: string };
export type Message =
  | { type: "ready"; url: string }
  | { type: "here" }
  | { type: "copied"; file: string; refusal: string };

/**
 * Runs a deployment in a thread of its own and starts it anew when a function keeps that thread busy without an end,
 * or when it breaks down. Nothing is lost by it: what was answered is on the disk, and clients come back by themselves.
 * The call that was to blame is refused for a while, since clients and schedules would repeat it at once.
 */
export async function supervise(program: URL, port: number, patience = PATIENCE): Promise<void> {
  const refusals: Refusal[] = [];
  let isEnding = false;
  let worker: Worker;
  const end = () => {
    isEnding = true;
    worker.postMessage("end");
  };
  process.on("message", (message: CopyWish | string) => {
    if (typeof message === "object" && message.type === "copy") worker.postMessage(message);
  });
  for (const event of ["SIGTERM", "SIGINT", "disconnect"]) process.on(event, end);
  // For the whole process: a thread's own limits can't say it.
  setFlagsFromString(`--heap-growing-percent=${OLD_GROWTH_PERCENT}`);
  do {
    const note = new CallNote();
    const workerData: WorkerSettings = { port, note: note.buffer, refusals };
    worker = new Worker(program, { workerData, resourceLimits: { maxYoungGenerationSizeMb: YOUNG_MB } });
    const url = await watch(worker, patience, () => {
      const call = note.read();
      if (call !== null) refusals.push({ call, until: Date.now() + REFUSE_MS });
    });
    // A deployment that never came up, as with data that can't be opened, would fail again.
    if (url === null) process.exit(1);
    port = Number(new URL(url).port);
    if (!isEnding) await setTimeout(RESTART_MS);
  } while (!isEnding);
  process.exit();
}

/** Until the thread has ended. Gives the address that it served, if it came that far. */
function watch(worker: Worker, patience: number, refuse: () => void): Promise<string | null> {
  let url: string | null = null;
  let silence = 0;
  worker.on("message", (message: Message) => {
    silence = 0;
    if (message.type === "here") return;
    if (message.type === "ready") url = message.url;
    process.send?.(message);
  });
  worker.on("error", (error: NodeJS.ErrnoException) => {
    console.error("The deployment broke down.", error);
    // Its client would send the call again, which would take all memory again.
    if (error.code === "ERR_WORKER_OUT_OF_MEMORY") refuse();
  });
  const asking = setInterval(() => {
    worker.postMessage("there?");
    if (url === null || ++silence <= patience) return;
    console.error("A function kept the deployment busy without an end. Starting again.");
    refuse();
    void worker.terminate();
  }, ASK_MS);
  return new Promise((resolve) => {
    worker.on("exit", () => {
      clearInterval(asking);
      resolve(url);
    });
  });
}
