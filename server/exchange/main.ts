/*
 * Starts the exchange from the program's settings and hands its closing to endWith.
 */
import { join } from "node:path";
import { endWith } from "../end-with";
import { setting } from "../setting";
import { startExchange } from "./exchange";

const exchange = await startExchange({
  port: Number(new URL(setting("EXCHANGE_URL")).port),
  key: setting("EXCHANGE_KEY"),
  backendUrl: setting("VELTO_BACKEND_URL"),
  ledgerFile: join(setting("VELTO_DATA"), "telephone-orders.jsonl"),
});

endWith(() => exchange.close());
// Only a process started with an IPC channel has send.
process.send?.({ type: "ready", url: exchange.url });
