import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";

/** A deployment in a process of its own, which can be killed and measured. */
export interface Apart {
  process: ChildProcess;
  url: string;
}

/** Starts a program that runs `child.ts`. */
export async function startApart(program: string, dataFolder: string, port = 0): Promise<Apart> {
  const env = { ...process.env, VELTO_DATA: dataFolder, VELTO_BACKEND_PORT: String(port) };
  const child = fork(program, ["serve"], { env, silent: true });
  const [{ url }] = (await once(child, "message")) as [{ url: string }];
  return { process: child, url };
}
