import { isMainThread } from "node:worker_threads";
import { supervise } from "../../server/deployment/supervisor";

/** The program's own functions in a process of its own, whose clock is ahead. */
if (isMainThread) await supervise(new URL(import.meta.url), 0, 2);
else {
  const ahead = Number(process.env["BENCH_AHEAD"]);
  const now = Date.now.bind(Date);
  Date.now = () => now() + ahead;
  const [{ startDeployment }, { serveSupervised }, { modules }, { default: schema }] = await Promise.all([
    import("../../server/deployment/deployment"),
    import("../../server/deployment/supervised"),
    import("../../server/deployment/backend"),
    import("@velto/backend/convex/schema"),
  ]);
  const env = { SANDBOX: "1", SANDBOX_DELAY: "0" };
  const dataFolder = process.env["VELTO_DATA"]!;
  await serveSupervised((given) => startDeployment({ ...given, dataFolder, adminKey: "key", env, modules, schema }));
}
