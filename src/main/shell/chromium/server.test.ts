import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { servePages } from "./server";

let folder = "";
let server: Awaited<ReturnType<typeof servePages>>;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "velto-pages-"));
  await mkdir(join(folder, "pages"));
  await writeFile(join(folder, "pages/index.html"), "<p>");
  await writeFile(join(folder, "secret.json"), "{}");
  server = await servePages(join(folder, "pages"), folder);
});
afterAll(async () => {
  server.close();
  await rm(folder, { recursive: true });
});

const ask = (path: string, host: string, headers = {}) =>
  new Promise((resolve, reject) => {
    const options = { port: server.port, host: "127.0.0.1", path, headers: { host, ...headers }, agent: false };
    request(options, (response) => resolve(response.resume().statusCode))
      .on("error", reject)
      .end();
  });

test.each([
  ["/index.html?tab=1", "app.localhost", 200],
  ["/index.html", "velto.attacker.test", 421],
  ["/..%2fsecret.json", "app.localhost", 404],
  ["//", "app.localhost", 400],
  ["/%00.js", "app.localhost", 400],
  [`/${"a".repeat(5000)}.js`, "app.localhost", 400],
])("answers %.30s from %s with %i", async (path, host, status) => {
  await expect(ask(path, host)).resolves.toBe(status);
});

test("a window that leaves for an address without a page fails to load, and can be recovered", async () => {
  await expect(ask("/loans/A-1", "app.localhost", { "sec-fetch-dest": "document" })).rejects.toThrow("socket hang up");
});
