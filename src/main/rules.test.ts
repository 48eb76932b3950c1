import { Effect } from "effect";
import { expect, test, vi } from "vitest";
import { freeSlot, placement } from "./call-windows";
import { redact } from "./log";
import { makeMicrophone } from "./microphone";
import { allowedPermission } from "./permissions";
import { isRendererUrl } from "./roles";

test("call windows stack downwards and fill the place of a call that ended", () => {
  const area = { x: 100, y: 20, width: 1000, height: 600 };
  expect([0, 1, 4, 5].map((slot) => placement(area, slot).y)).toEqual([36, 148, 484, 92]);
  expect(placement(area, 0).x).toBe(664);
  expect(placement({ ...area, width: 300 }, 0).x).toBe(100);
  expect([[], [0, 1], [1, 2], [0, 2]].map(freeSlot)).toEqual([0, 2, 0, 1]);
});

test("windows get no permission beyond their work", () => {
  const allowed: Parameters<typeof allowedPermission>[] = [
    ["audio", "media", ["audio"]],
    ["audio", "media", []],
    ["audio", "speaker-selection", []],
    ["app", "media", ["audio"]],
    ["app", "notifications", []],
    ["app", "clipboard-sanitized-write", []],
  ];
  const refused: Parameters<typeof allowedPermission>[] = [
    ["audio", "media", ["audio", "video"]],
    ["audio", "notifications", []],
    ["app", "media", ["video"]],
    ["app", "media", []],
    ["app", "geolocation", []],
    ["sign-in", "notifications", []],
    ["call", "media", ["audio"]],
    [null, "media", ["audio"]],
  ];
  expect(allowed.filter((entry) => !allowedPermission(...entry))).toEqual([]);
  expect(refused.filter((entry) => allowedPermission(...entry))).toEqual([]);
});

test.each([
  ["linux", "denied", "granted", 0, 0],
  ["darwin", "not-determined", "granted", 1, 0],
  ["win32", "not-determined", "unavailable", 0, 0],
  ["win32", "denied", "denied", 0, 1],
  ["darwin", "restricted", "restricted", 0, 0],
  ["darwin", "unknown", "unavailable", 0, 0],
])("microphone on %s with the system's %s is %s", async (platform, system, result, questions, settings) => {
  let status = system;
  const ask = vi.fn(async () => ((status = "granted"), true));
  const openSettings = vi.fn(async () => {});
  const { enable } = makeMicrophone({ platform, status: () => status, ask, openSettings });
  const both = Effect.all([enable, enable], { concurrency: 2 });
  expect(await Effect.runPromise(both)).toEqual([result, result]);
  expect([ask.mock.calls.length, openSettings.mock.calls.length]).toEqual([questions, settings * 2]);
});

test("knows its own pages by origin or by file", () => {
  const served = { origin: "http://velto.localhost" };
  const files = { folder: "/opt/velto/pages" };
  const own: Parameters<typeof isRendererUrl>[] = [
    [served, "index", "http://velto.localhost/loans/a-1?x#y"],
    [served, "call", "http://velto.localhost/call.html?x"],
    [files, "index", "file:///opt/velto/pages/index.html#top"],
  ];
  const foreign: Parameters<typeof isRendererUrl>[] = [
    [served, "index", "http://velto.localhost/sign-in.html"],
    [served, "index", "https://velto.localhost/"],
    [served, "call", "http://velto.localhost/call.html/x"],
    [served, "index", "nowhere"],
    [files, "index", "file://server/opt/velto/pages/index.html"],
    [files, "index", "file:///opt/velto/index.html"],
    [files, "index", "file:///opt/velto/pages%2Findex.html"],
  ];
  expect(own.filter((entry) => !isRendererUrl(...entry))).toEqual([]);
  expect(foreign.filter((entry) => isRendererUrl(...entry))).toEqual([]);
});

test("the log holds no secrets and nobody's numbers", () => {
  const line =
    "GET /api/x?token=abc&a=1 com.veltoos.desktop://auth/callback#token=x Bearer abc.def for ada@example.com, " +
    "+1 (415) 555-0134, +14155550134, 123-45-6789 and 000123456789 at main.js:120:14 on 127.0.0.1:43671";
  expect(redact(line)).toBe(
    "GET /api/x?token=[secret]&a=1 com.veltoos.desktop:[link] Bearer [secret] for [email], " +
      "[phone], [number], [number] and [number] at main.js:120:14 on 127.0.0.1:43671",
  );
});
