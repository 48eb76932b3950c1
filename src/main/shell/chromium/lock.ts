import { createHash } from "node:crypto";
import { rmSync } from "node:fs";
import { type Server, type Socket, connect, createServer } from "node:net";
import { tmpdir, userInfo } from "node:os";
import { join } from "node:path";

const LONGEST = 1024 * 1024;

/** One running program for each data folder. Others hand their arguments over and get false. */
export async function takeLock(
  dataFolder: string,
  args: string[],
  secondStart: (args: string[]) => void,
): Promise<boolean> {
  const address = addressOf(dataFolder);
  for (;;) {
    const server = await listen(address, secondStart);
    if (server) {
      server.unref();
      return true;
    }
    if (await handOver(address, args)) return false;
    // Nobody answers: a program that ended hard has left its socket file behind.
    if (!address.startsWith("\0") && process.platform !== "win32") rmSync(address, { force: true });
  }
}

function addressOf(dataFolder: string): string {
  const name = createHash("sha256").update(`${userInfo().uid}:${dataFolder}`).digest("hex").slice(0, 32);
  if (process.platform === "linux") return `\0velto-${name}`;
  return process.platform === "win32" ? `\\\\.\\pipe\\velto-${name}` : join(tmpdir(), `velto-${name}.sock`);
}

function listen(address: string, secondStart: (args: string[]) => void): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => receive(socket, secondStart));
    server.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(null);
      else reject(error);
    });
    server.listen(address, () => resolve(server));
  });
}

function receive(socket: Socket, secondStart: (args: string[]) => void): void {
  let text = "";
  socket.setEncoding("utf8");
  socket.on("error", () => socket.destroy());
  socket.on("data", (chunk: string) => {
    text += chunk;
    if (text.length > LONGEST) return void socket.destroy();
    if (!text.endsWith("\n")) return;
    const args = parse(text);
    socket.end("taken\n");
    if (args) secondStart(args);
  });
}

function parse(text: string): string[] | null {
  try {
    const value: unknown = JSON.parse(text);
    return Array.isArray(value) && value.every((each) => typeof each === "string") ? value : null;
  } catch {
    return null;
  }
}

function handOver(address: string, args: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.write(`${JSON.stringify(args)}\n`));
    socket.once("data", () => {
      resolve(true);
      socket.destroy();
    });
    socket.once("error", () => resolve(false));
    socket.once("close", () => resolve(false));
  });
}
