import { createServer } from "node:http";
import { type AddressInfo, isIPv6 } from "node:net";
import { afterEach, expect, test, vi } from "vitest";
import { fetchOutside, isPublic } from "./fetchOutside";

afterEach(() => vi.unstubAllEnvs());

const posted = { method: "POST", headers: { authorization: "Bearer secret" }, body: "{}" };

test.each([
  ["8.8.8.8", true],
  ["2606:4700:4700::1111", true],
  ["127.0.0.1", false],
  ["10.0.0.7", false],
  ["172.31.0.1", false],
  ["192.168.1.1", false],
  ["169.254.169.254", false],
  ["100.100.100.200", false],
  ["0.0.0.0", false],
  ["::1", false],
  ["::ffff:10.0.0.7", false],
  ["64:ff9b::a00:7", false],
  ["fd00:ec2::254", false],
  ["fe80::1", false],
])("%s is public: %s", (address, expected) => {
  expect(isPublic({ address, family: isIPv6(address) ? 6 : 4 })).toBe(expected);
});

test("a typed address never reaches this machine, by whatever name; in the sandbox it does, and no further", async () => {
  const asked: (string | undefined)[] = [];
  const server = createServer(({ url, headers }, response) => {
    asked.push(`${url} ${headers.authorization}`);
    response.writeHead(url === "/loans" ? 200 : 302, { location: "/elsewhere" }).end('{"loanId":"7"}');
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  const send = (origin: string, path = "/loans") => fetchOutside(5000, `${origin}:${port}${path}`, posted);
  vi.stubEnv("SANDBOX", "");
  for (const origin of ["https://localhost", "https://2130706433", "https://[::ffff:7f00:1]", "http://127.0.0.1"])
    await expect(send(origin)).rejects.toThrow("its address isn't a public one");
  expect(asked).toEqual([]);
  vi.stubEnv("SANDBOX", "1");
  expect(await (await send("http://127.0.0.1")).json()).toEqual({ loanId: "7" });
  expect((await send("http://127.0.0.1", "/moved")).status).toBe(302);
  expect(asked).toEqual(["/loans Bearer secret", "/moved Bearer secret"]);
  server.close();
});
