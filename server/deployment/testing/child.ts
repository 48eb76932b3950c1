import { startDeployment } from "../deployment";
import { loans, schema } from "./loans";

const deployment = await startDeployment({
  dataFolder: process.env.VELTO_DATA!,
  port: Number(process.env.VELTO_BACKEND_PORT ?? 0),
  adminKey: "key",
  modules: { loans },
  schema,
});
process.on("disconnect", () => process.exit());
process.on("message", () => process.send!({ memory: process.memoryUsage().rss }));
process.send!({ url: deployment.url });
