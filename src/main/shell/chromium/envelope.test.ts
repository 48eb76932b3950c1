import { expect, test } from "vitest";
import { readEnvelope } from "./envelope";

const request = { url: "velto-ryn://api/x", method: "POST", headers: [["a", "b"]], body: "{}" };

test("takes what the bridge script says and nothing else", () => {
  const good: Record<string, unknown>[] = [
    { type: "invoke", id: 1, channel: "a", input: [] },
    { type: "send", channel: "constructor", payload: null },
    { type: "fetch", id: 2, request },
    { type: "pull", id: 3, stream: 2 },
    { type: "cancel", stream: 2 },
    { type: "focus" },
    { type: "link", url: "mailto:a@b.test" },
    { type: "failed", key: "k", message: "m" },
  ];
  for (const envelope of good) {
    expect(readEnvelope(JSON.stringify(envelope))).toEqual(envelope);
    // Leaves out each member in turn, or gives it a wrong type; the payload of a page may be anything.
    for (const name of Object.keys(envelope).filter((key) => key !== "input" && key !== "payload"))
      for (const wrong of [undefined, null, true, 1.5, {}, [[]], { ...request, headers: [["a"]] }])
        expect([name, wrong, readEnvelope(JSON.stringify({ ...envelope, [name]: wrong }))]).toEqual([
          name,
          wrong,
          undefined,
        ]);
  }
  for (const text of ["", "{", "null", "5", "[]", '{"type":"__proto__"}']) expect(readEnvelope(text)).toBeUndefined();
});
