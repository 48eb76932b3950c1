import { isMainThread } from "node:worker_threads";
import { supervise } from "./supervisor";

// The functions and all they need are loaded in the thread that runs them, not twice.
if (isMainThread) await supervise(new URL(import.meta.url), Number(process.env.VELTO_BACKEND_PORT ?? 0));
else await (await import("./program")).serve();
