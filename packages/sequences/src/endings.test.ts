import { expect, test } from "vitest";
import { letterEnding, withStopOffer } from "./endings";

test.each([
  ["Shall we talk?\n", "Shall we talk?\nReply STOP to opt out."],
  ["Stop by on Friday!", "Stop by on Friday!\nReply STOP to opt out."],
  ["Text me a time and I'll stop by", "Text me a time and I'll stop by\nReply STOP to opt out."],
  ["Rates fell. Text STOP to end this.", "Rates fell. Text STOP to end this."],
  ["Text STOP anytime to unsubscribe", "Text STOP anytime to unsubscribe"],
  ["Reply YES to talk, “stop” to end", "Reply YES to talk, “stop” to end"],
])("the first text %j says how to opt out, once", (text, sent) => {
  expect(withStopOffer(text)).toBe(sent);
});

test("a letter says who sends it and how to hear no more", () => {
  const address = { streetAddress: "118 Quarry Lane", city: "Columbus", state: "oh", zip: "43215" };
  const lines = ["Hale & Sons", "118 Quarry Lane, Columbus, OH 43215", 'Reply "unsubscribe" to hear no more from us.'];
  const { text, html } = letterEnding({ name: "Hale & Sons", address });
  expect(text).toBe(`\n\n${lines.join("\n")}`);
  expect(html).toContain("Hale &amp; Sons<br>118 Quarry Lane");
  expect(() => letterEnding({ name: "Hale & Sons", address: { ...address, zip: "" } })).toThrow("company's address");
});
