import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { expect, test } from "vitest";
import { fetchAsSystem, proxyFor } from "./fetch";

test.each([
  ["https://velto.test/", {}, undefined],
  ["https://velto.test/", { https_proxy: "proxy.test:3128" }, "http://proxy.test:3128/"],
  ["https://velto.test/", { HTTP_PROXY: "http://proxy.test" }, undefined],
  ["http://velto.test/", { ALL_PROXY: "http://proxy.test" }, "http://proxy.test/"],
  ["https://velto.test/", { all_proxy: "socks5://proxy.test" }, undefined],
  ["http://127.0.0.1:3000/", { all_proxy: "http://proxy.test" }, undefined],
  ["https://api.velto.test/", { all_proxy: "http://proxy.test", no_proxy: "a.test, .velto.test" }, undefined],
  ["https://myvelto.test/", { all_proxy: "http://proxy.test", no_proxy: "velto.test" }, "http://proxy.test/"],
  ["https://velto.test:8443/", { all_proxy: "http://proxy.test", NO_PROXY: "velto.test:443" }, "http://proxy.test/"],
  ["https://velto.test/", { all_proxy: "http://proxy.test", no_proxy: "*" }, undefined],
])("%s with %o goes over %s", (url, env, proxy) => {
  expect(proxyFor(new URL(url), env)?.href).toBe(proxy);
});

test("speaks to the proxy in both of its ways", async () => {
  const seen: unknown[] = [];
  const note = ({ method, url, headers }: IncomingMessage) =>
    seen.push([method, url, headers.host, headers["proxy-authorization"]]);
  const proxy = createServer((request, response) => {
    note(request);
    response.writeHead(302, { location: "/", "set-cookie": ["a=1", "b=2"] }).end("text");
  });
  proxy.on("connect", (request, socket) => {
    note(request);
    socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
  });
  await new Promise<void>((resolve) => proxy.listen(0, "127.0.0.1", resolve));
  const all_proxy = `http://ada:p%40ss@127.0.0.1:${(proxy.address() as AddressInfo).port}`;
  const ask = (url: string) =>
    fetchAsSystem(new URL(url), { method: "GET", headers: {}, signal: AbortSignal.timeout(10_000) }, { all_proxy });

  const response = await ask("http://velto.test/a?b");
  expect([response.status, response.headers.getSetCookie(), await response.text()]).toEqual([
    302,
    ["a=1", "b=2"],
    "text",
  ]);
  await expect(ask("https://velto.test/a?b")).rejects.toThrow("The proxy refused the connection (403).");
  const login = `Basic ${Buffer.from("ada:p@ss").toString("base64")}`;
  expect(seen).toEqual([
    ["GET", "http://velto.test/a?b", "velto.test", login],
    ["CONNECT", "velto.test:443", "velto.test:443", login],
  ]);
  proxy.close();
});
