import { expect, test } from "vitest";
import { mailLink } from "./mail-link";

test.each([
  ["ada+loan@example.com", "12 Elm St & Co", "mailto:ada+loan@example.com?subject=12%20Elm%20St%20%26%20Co"],
  ["a@b.c?bcc=x@y.z", "", "mailto:a@b.c%3Fbcc%3Dx@y.z?subject="],
])("a message to %s", (email, subject, link) => {
  expect(mailLink(email, subject)).toBe(link);
});
