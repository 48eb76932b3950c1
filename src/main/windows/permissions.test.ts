import { Effect } from "effect";
import { expect, test, vi } from "vitest";
import { makeMicrophone } from "./microphone";
import { allowedPermission } from "./permissions";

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
