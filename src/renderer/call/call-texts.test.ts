import { expect, test } from "vitest";
import type { LiveCall } from "../../main/preload/desktop-types";
import { callTexts } from "./call-texts";

const START = 1_700_000_000_000;

test.each<[string, Partial<LiveCall>, string | undefined, number, string, string]>([
  ["rings here", { direction: "inbound", status: "ringing" }, "Camila", 0, "Camila", "Incoming Call · (614) 555-0150"],
  ["rings there", { status: "ringing" }, undefined, 0, "(614) 555-0150", "Ringing…"],
  ["an hour and more", {}, "Camila", 4503.9, "Camila", "75:03 · (614) 555-0150"],
  ["a clock set back", {}, "Camila", -5, "Camila", "0:00 · (614) 555-0150"],
  ["another call is active", { held: true }, "Camila", 9, "Camila", "Inactive Call · (614) 555-0150"],
  ["a number for a name", { displayName: "+16145550150" }, "", 7, "(614) 555-0150", "0:07"],
  ["nobody known", { to: "anonymous" }, undefined, 7, "Unknown Caller", "0:07"],
])("%s", (_, fields, displayName, seconds, name, description) => {
  const call: LiveCall = {
    id: "c",
    deviceId: "d",
    direction: "outbound",
    status: "open",
    held: false,
    muted: false,
    to: "+16145550150",
    from: "+16145550150",
    ...fields,
  };
  const texts = callTexts({ call, startedAt: START }, displayName, START + seconds * 1000);
  expect(texts).toEqual({ name, description });
});
