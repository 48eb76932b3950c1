import { createHash } from "node:crypto";
import { createReadStream, statSync } from "node:fs";
import { type IncomingMessage, type Server, type ServerResponse, createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { extname } from "node:path";
import { fileBelow } from "../file-below";
import { BLANK, NOTHING } from "./addresses";
import { MESSAGE_BOX, MESSAGE_BOX_PATH } from "./message-box-page";

const TYPES: Record<string, string> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".ico": "image/x-icon",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
  ".pdf": "application/pdf",
  ".mp3": "audio/mpeg",
  ".wav": "audio/wav",
};

/** Documents may do everything but open windows, which would be ordinary browser windows. */
const DOCUMENT_RULES = "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads";

/** Empty, but in the colours of the system, so that a new window doesn't flash white in the dark. */
const BLANK_DOCUMENT = `<!doctype html><meta name="color-scheme" content="light dark"><title>Velto</title>`;

/** Serves the built pages to the windows of this program. Page storage hangs on the port, so it stays the same. */
export async function servePages(folder: string, dataFolder: string): Promise<{ port: number; close(): void }> {
  const server = createServer((request, response) => {
    try {
      answer(folder, request, response);
    } catch {
      // Any page in the member's browser can send a malformed request here; that isn't a failure of this program.
      response.writeHead(400).end();
    }
  });
  const port = await listen(server, preferredPort(dataFolder));
  return { port, close: () => void server.close() };
}

/** Below the range from which systems take ports for outgoing connections. */
function preferredPort(dataFolder: string): number {
  return 20_000 + (createHash("sha256").update(dataFolder).digest().readUInt32BE() % 12_000);
}

async function listen(server: Server, port: number): Promise<number> {
  await new Promise<void>((resolve, reject) => {
    server.once("error", (error) => {
      // The port is taken, or reserved by the system: any other port works as well.
      if (port) resolve(listen(server, 0).then(() => {}));
      else reject(error);
    });
    server.listen(port, "127.0.0.1", () => resolve());
  });
  return (server.address() as AddressInfo).port;
}

function answer(folder: string, request: IncomingMessage, response: ServerResponse): void {
  // Any other name means that a foreign page reached this server through its own domain.
  if (!/^[a-z]+\.localhost(:\d+)?$/.test(request.headers.host ?? "")) return void response.writeHead(421).end();
  if (request.method !== "GET" && request.method !== "HEAD") return void response.writeHead(405).end();
  const { pathname } = new URL(request.url ?? "/", "http://localhost");
  // Answers with no document, so the window stays as it is until its page is requested.
  if (pathname === NOTHING) return void response.writeHead(204).end();
  if (pathname === BLANK) return void response.writeHead(200, { "content-type": TYPES[".html"] }).end(BLANK_DOCUMENT);
  if (pathname === MESSAGE_BOX_PATH)
    return void response.writeHead(200, { "content-type": TYPES[".html"] }).end(MESSAGE_BOX);
  const file = fileBelow(folder, pathname);
  const type = TYPES[extname(pathname)] ?? "application/octet-stream";
  const found = file === null ? undefined : statSync(file, { throwIfNoEntry: false });
  if (file === null || !found?.isFile()) {
    // A missing page has to fail to load instead of showing an empty document.
    if (extname(pathname) === ".html" || request.headers["sec-fetch-dest"] === "document") request.socket.destroy();
    else response.writeHead(404).end();
    return;
  }
  const tag = `"${found.size}-${found.mtimeMs}"`;
  const headers = {
    "content-type": type,
    "cache-control": pathname.startsWith("/assets/") ? "max-age=31536000, immutable" : "no-cache",
    etag: tag,
    "x-content-type-options": "nosniff",
    ...(extname(pathname) === ".html" && { "content-security-policy": DOCUMENT_RULES }),
  };
  if (request.headers["if-none-match"] === tag) return void response.writeHead(304, headers).end();
  response.writeHead(200, { ...headers, "content-length": found.size });
  if (request.method === "HEAD") response.end();
  else
    createReadStream(file)
      .on("error", () => response.destroy())
      .pipe(response);
}
