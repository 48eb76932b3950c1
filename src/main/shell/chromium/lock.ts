import { createHash } from "node:crypto";
import { lstatSync, mkdirSync, rmSync } from "node:fs";
import { type Server, type Socket, connect, createServer } from "node:net";
import { tmpdir, userInfo } from "node:os";
import { join, resolve } from "node:path";
import { setTimeout as pause } from "node:timers/promises";

/** Systems cut off a socket's address at about a hundred bytes. */
const LONGEST_PATH = 100;
const LONGEST_MESSAGE = 1024 * 1024;
const PATIENCE_MS = 3000;
const HERE = "here";

type Answer = (message: string) => string | Promise<string>;
type Reply = { answer: string } | "refused" | "closed";

/**
 * Takes the lock of a file for the life of this process; null means that it was free. Otherwise the message goes to the
 * process that holds it, and its answer is returned. The lock is a socket in a folder of the member's own, so that no
 * other user can take it first or speak to it. `release` gives it back sooner; who asked meanwhile takes it then.
 */
export async function takeLock(
  file: string,
  message: string,
  answer: Answer,
  { patience = PATIENCE_MS, release }: { patience?: number; release?: AbortSignal } = {},
): Promise<string | null> {
  let address = addressOf(file);
  for (;;) {
    const server = await listen(address, answer, release).catch((error: NodeJS.ErrnoException) => {
      // Folders on other computers can't hold sockets.
      const elsewhere = privateAddress(file);
      if (address === elsewhere || !["ENOTSUP", "EOPNOTSUPP", "EPERM", "EINVAL"].includes(error.code ?? ""))
        throw error;
      address = elsewhere;
      return listen(address, answer, release);
    });
    if (server) {
      server.unref();
      return null;
    }
    const found = identityOf(address);
    const reply = await ask(address, message, patience);
    if (typeof reply === "object") return reply.answer;
    if (reply === "closed") await pause(50);
    // The socket was left behind by a process that crashed, unless another start has just put its own there.
    else if (found !== undefined && found === identityOf(address)) rmSync(address, { force: true });
  }
}

function addressOf(file: string): string {
  const path = resolve(file);
  if (process.platform === "win32") return `\\\\.\\pipe\\velto-${nameOf(file)}`;
  return Buffer.byteLength(path) <= LONGEST_PATH ? path : privateAddress(file);
}

function privateAddress(file: string): string {
  const { uid } = userInfo();
  const folder = join(tmpdir(), `velto-${uid}`);
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const found = lstatSync(folder);
  if (!found.isDirectory() || found.uid !== uid || (found.mode & 0o077) !== 0)
    throw new Error(`The folder ${folder} must belong to you alone.`);
  return join(folder, nameOf(file));
}

const nameOf = (file: string) => createHash("sha256").update(resolve(file)).digest("hex").slice(0, 32);

function identityOf(address: string): number | undefined {
  return process.platform === "win32" ? undefined : lstatSync(address, { throwIfNoEntry: false })?.ino;
}

/** Null when another process has the address. */
function listen(address: string, answer: Answer, release?: AbortSignal): Promise<Server | null> {
  return new Promise((done, reject) => {
    const server = createServer((socket) => {
      release?.addEventListener("abort", () => socket.destroy());
      // Neither the lock nor the processes that ask for it keep this process running.
      socket.unref();
      receive(socket, answer).catch(() => socket.destroy());
    });
    server.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") done(null);
      else reject(error);
    });
    release?.addEventListener("abort", () => server.close());
    server.listen(address, () => done(server));
  });
}

async function receive(socket: Socket, answer: Answer): Promise<void> {
  const [message] = await lines(socket, 1);
  // Sent at once, because the answer itself may take time.
  say(socket, HERE);
  say(socket, await answer(message!));
  socket.end();
}

async function ask(address: string, message: string, patience: number): Promise<Reply> {
  const socket = connect(address, () => say(socket, message));
  const late = setTimeout(() => socket.destroy(new Error("No answer.")), patience);
  socket.once("data", () => clearTimeout(late));
  try {
    const [, answer] = await lines(socket, 2);
    return { answer: answer! };
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    if (code === "ECONNREFUSED") return "refused";
    if (code === "ENOENT" || code === "ECONNRESET" || code === "EPIPE") return "closed";
    throw new Error("Velto is busy and doesn't answer. Try again in some minutes, or end it and start it again.", {
      cause: error,
    });
  } finally {
    clearTimeout(late);
    socket.destroy();
  }
}

const say = (socket: Socket, text: string) => socket.write(`${JSON.stringify(text)}\n`);

/** The first lines that the other side sends. */
function lines(socket: Socket, count: number): Promise<string[]> {
  let text = "";
  socket.setEncoding("utf8");
  return new Promise((done, reject) => {
    socket.on("error", reject);
    socket.on("close", () => reject(Object.assign(new Error("The other side ended."), { code: "ECONNRESET" })));
    socket.on("data", (chunk: string) => {
      text += chunk;
      if (text.length > LONGEST_MESSAGE) return void socket.destroy();
      const whole = text.split("\n").slice(0, -1);
      if (whole.length >= count) done(whole.slice(0, count).map((line) => JSON.parse(line) as string));
    });
  });
}
