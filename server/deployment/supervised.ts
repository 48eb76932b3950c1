import { parentPort, workerData } from "node:worker_threads";
import { CallNote } from "./call-note";
import type { Deployment, DeploymentOptions } from "./deployment";
import { DataError, StorageError } from "./log";
import type { CopyWish, Message, WorkerSettings } from "./supervisor";

/** The other side of `supervise`, within the thread: starts the deployment with what it is given and answers for it. */
export async function serveSupervised(
  start: (given: Pick<DeploymentOptions, "port" | "note">) => Promise<Deployment>,
): Promise<void> {
  // A function that forgot an await must not take all others down.
  process.on("unhandledRejection", (error) => console.error("A promise failed unnoticed.", error));
  const { port, note, refusals } = workerData as WorkerSettings;
  const supervisor = parentPort!;
  const say = (message: Message) => supervisor.postMessage(message);
  try {
    const deployment = await start({ port, note: new CallNote(note, refusals) });
    supervisor.on("message", (message: "there?" | "end" | CopyWish) => {
      if (message === "end") void deployment.close().finally(() => process.exit());
      else if (message === "there?") say({ type: "here" });
      else {
        const { file } = message;
        deployment.copyData(file).then(
          () => say({ type: "copied", file, refusal: "" }),
          (error: Error) => say({ type: "copied", file, refusal: `The data couldn't be copied: ${error.message}` }),
        );
      }
    });
    say({ type: "ready", url: deployment.url });
  } catch (error) {
    const known = StorageError.from(error);
    console.error(known instanceof DataError || known instanceof StorageError ? known.message : error);
    process.exit(1);
  }
}
