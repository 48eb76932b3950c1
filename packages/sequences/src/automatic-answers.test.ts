import { expect, test } from "vitest";
import { isAutomaticSubject, isAutomaticText } from "./automatic-answers";

test.each([
  ["I’m driving with Do Not Disturb While Driving turned on. I’ll see your message when I get where I’m going.", true],
  ["(I’m not receiving notifications. If this is urgent, reply “urgent” to send a notification through.)", true],
  ["I'm driving right now, I'll get back to you.", true],
  ["I'm driving right now.", true],
  ["I'm driving right now and will text you back when I arrive", true],
  ["I'm driving right now, can you call me at six?", false],
  ["I'm driving right now, I'll call you at six", false],
  ["I'm driving right now, I'll get back to you about the offer, but yes!", false],
  ["Driving home, call me at six", false],
  ["I'm not receiving your letters", false],
])("%j is written by a telephone: %j", (text, isAutomatic) => {
  expect(isAutomaticText(text)).toBe(isAutomatic);
});

test.each([
  ["Automatic reply: Rates for your new home", true],
  ["Out of Office Re: Rates", true],
  ["Re: Out of pocket costs", false],
  ["Re: Automatic payments", false],
])("%j is written by a mail program: %j", (subject, isAutomatic) => {
  expect(isAutomaticSubject(subject)).toBe(isAutomatic);
});
