import { isMainThread } from "node:worker_threads";
import { supervise } from "../supervisor";

/** A deployment in a process of its own, which can be killed and measured. */
if (isMainThread) {
  process.on("message", () => process.send!({ memory: process.memoryUsage().rss }));
  await supervise(new URL(import.meta.url), Number(process.env.VELTO_BACKEND_PORT ?? 0), 2);
} else {
  const [{ startDeployment }, { serveSupervised }, { loans, schema }] = await Promise.all([
    import("../deployment"),
    import("../supervised"),
    import("./loans"),
  ]);
  const dataFolder = process.env.VELTO_DATA!;
  await serveSupervised((given) =>
    startDeployment({ ...given, dataFolder, adminKey: "key", modules: { loans }, schema }),
  );
}
