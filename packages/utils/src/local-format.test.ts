import { afterEach, expect, test, vi } from "vitest";
import { localFormat } from "./local-format";

afterEach(() => vi.unstubAllEnvs());

test("a computer that is taken to another time zone shows the time there", () => {
  const clock = localFormat({ hour: "numeric", hour12: false, minute: "2-digit" });
  const noon = Date.UTC(2026, 5, 15, 16);
  const shown = ["America/New_York", "America/Denver"].map((zone) => {
    vi.stubEnv("TZ", zone);
    return clock.format(noon);
  });
  expect(shown).toEqual(["12:00", "10:00"]);
});
