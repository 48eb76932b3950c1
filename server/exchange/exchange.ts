/*
 * Serves the backend's commands and the devices' sockets from one local port. An authenticated
 * POST is run against the ledger when it concerns an order, and against the switchboard otherwise;
 * the outcome becomes the status of the reply. Devices come in over WebSocket on the same server
 * and share that switchboard, whose sound a single pacing loop drives. Closing has an order of its
 * own: calls end first, and the sockets go last.
 */
import { timingSafeEqual } from "node:crypto";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { setTimeout } from "node:timers/promises";
import type { ExchangeCommand } from "@velto/voice/exchange/reports";
import { WebSocketServer } from "ws";
import { connectBackend } from "./backend";
import { serveLine } from "./line";
import { openLedger } from "./ledger";
import { keepPace } from "./pace";
import { Switchboard } from "./switchboard";
import { tokenReader } from "./token";

export interface ExchangeOptions {
  readonly port: number;
  /** Signs the devices' tokens and is sent by the backend with each command. */
  readonly key: string;
  readonly backendUrl: string;
  /** Keeps what was ordered; without it, orders last as long as the exchange. */
  readonly ledgerFile?: string;
}

export interface Exchange {
  readonly url: string;
  close(): Promise<void>;
}

/** How long the company takes to answer an order. */
const ORDER_MS = 1000;
const MAX_COMMAND = 16_384;
const MAX_MESSAGE = 65_536;

/** Plays the telephone company on this machine: it connects devices, and people at the test numbers. */
export async function startExchange({ port, key, backendUrl, ledgerFile }: ExchangeOptions): Promise<Exchange> {
  let isStopping = false;
  const backend = connectBackend(backendUrl, key, () => isStopping);
  const switchboard = new Switchboard(backend);
  const ledger = openLedger(ledgerFile);
  const run = async (command: ExchangeCommand): Promise<void> => {
    if (command.type === "order") {
      ledger.order(command.id, command.item);
      // The program may end before the answer: then the order was paid for, and the backend doesn't know it yet.
      return setTimeout(ORDER_MS);
    }
    // An id that isn't open makes find throw, which is answered with a 409; giveBack passes over
    // such an id, and the reply is 200.
    if (command.type === "findOrder") return ledger.find(command.id);
    if (command.type === "giveBack") return ledger.giveBack(command.id);
    return switchboard.run(command);
  };
  const isAuthentic = ({ headers }: IncomingMessage) => {
    const [given, expected] = [Buffer.from(headers.authorization ?? ""), Buffer.from(`Bearer ${key}`)];
    // timingSafeEqual throws on buffers of different length, so the lengths are compared first; a
    // missing header counts as empty text and fails there.
    return given.length === expected.length && timingSafeEqual(given, expected);
  };

  const server = createServer((request, response) => {
    void (async () => {
      if (request.method !== "POST" || !isAuthentic(request)) return answer(response, 404);
      try {
        await run(JSON.parse(await readText(request)) as ExchangeCommand);
        answer(response, 200);
      } catch (error) {
        answer(response, 409, error instanceof Error ? error.message : "The exchange couldn't do this.");
      }
    })();
  });
  const lines = new WebSocketServer({ server, maxPayload: MAX_MESSAGE });
  const readToken = tokenReader(key);
  lines.on("connection", (socket) => serveLine(socket, readToken, switchboard));
  // A port already in use emits an error and rejects the start. With port 0 the system picks one,
  // so the url is read from the address only after this.
  await new Promise<void>((resolve, reject) => {
    server.once("error", reject);
    server.listen(port, "127.0.0.1", resolve);
  });
  backend.tell("companyStarted", { at: Date.now() });
  const stopPace = keepPace(() => switchboard.tick());

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: async () => {
      // Set before the calls end, so that the function given to connectBackend already returns
      // true meanwhile.
      isStopping = true;
      stopPace();
      switchboard.endAll();
      await backend.settled();
      // Upgraded sockets aren't among the connections that closeAllConnections cuts, and
      // server.close calls back only when none is left open.
      for (const socket of lines.clients) socket.terminate();
      lines.close();
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
}

async function readText(request: IncomingMessage): Promise<string> {
  let text = "";
  for await (const piece of request) {
    text += String(piece);
    if (text.length > MAX_COMMAND) throw new Error("The command is too long.");
  }
  return text;
}

function answer(response: ServerResponse, status: number, error?: string): void {
  response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(error ? { error } : {}));
}
