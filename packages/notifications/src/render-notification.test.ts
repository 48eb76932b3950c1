import { expect, test } from "vitest";
import type { NotificationEventPayload } from "./notifications";
import { notificationLink, notificationSearchText, renderNotification } from "./render-notification";

type Case = [object, { count?: number; subjectId?: string; notificationId?: string }, string[], string?];

const loan = { teamIdentifier: "MR", loanNumber: 7 };
const review = { conditionWorkItemId: "W", conditionTitle: "Paystubs", ...loan };

// Payload, what else the notification says of itself, then title, body, tag and link; last the link that the program follows
// where it is another.
test.each<Case>([
  [
    { kind: "missedCall", from: "+1614" },
    {},
    ["Missed call", "1 missed call from +1614.", "missedCall:+1614", "/inbox?notifications=true"],
  ],
  [
    { kind: "missedCall", from: "+1614", displayName: "" },
    { count: 3, subjectId: "S", notificationId: "a/b" },
    ["3 missed calls", "3 missed calls from .", "missedCall:S", "/inbox?notificationId=a%2Fb"],
  ],
  [
    { kind: "voicemail", from: "+1614", displayName: "Ada", callId: "C" },
    {},
    ["New voicemail", "A new voicemail from Ada is ready to play.", "voicemail:C", "/inbox?notifications=true"],
  ],
  [
    { kind: "newSms", conversationId: "a&b" },
    { count: 0 },
    ["0 new messages from a borrower", "0 new messages from a borrower.", "newSms:a&b", "/inbox?conversationId=a%26b"],
  ],
  [
    { kind: "newSms", conversationId: "a", senderName: "Ada", ...loan },
    { count: 1 },
    ["New message from Ada", "1 new message from Ada.", "newSms:a", "/loans/MR-007"],
  ],
  [
    {
      kind: "smsHandoff",
      sequenceRunId: "R",
      activityId: "A",
      borrowerName: "Ada",
      reason: "Asked for a call",
      ...loan,
    },
    {},
    ["Fresh handoff from Ada", "Ada: Asked for a call", "smsHandoff:R", "/loans/MR-007#activity-A"],
  ],
  [
    { kind: "newLead", state: "ca", teamIdentifier: "MR", loanNumber: "1234" },
    {},
    ["New lead in CA", "A new lead in CA is ready in Velto.", "newLead:newLead", "/loans/MR-1234"],
  ],
  [
    { kind: "newLead", state: "ca", ...loan },
    { count: 2 },
    ["2 new leads", "2 new leads are ready in Velto.", "newLead:newLead", "/loans/MR-007"],
  ],
  [
    { kind: "activationFailure", appId: "P", error: "No officer.", teamIdentifier: "MR" },
    {},
    ["Application activation needs attention", "No officer.", "activationFailure:P", "/my-loans"],
  ],
  [
    { kind: "reviewOverdue", ...review },
    {},
    ["Evidence review overdue", "Paystubs is overdue for review.", "reviewOverdue:W", "/loans/MR-007/conditions"],
    "/loans/MR-007",
  ],
  [
    { kind: "unassignedLoanRole", appId: "P", role: "processor" },
    {},
    [
      "Loan needs a processor",
      "No eligible processor was available for this milestone transition.",
      "unassignedLoanRole:P:processor",
      "/my-loans",
    ],
  ],
  [
    { kind: "loanOperationalFailure", appId: "P", code: "UPLOAD_HASH_FAILED", message: "Try again." },
    {},
    [
      "Loan operation needs attention",
      "[UPLOAD_HASH_FAILED] Try again.",
      "loanOperationalFailure:P:UPLOAD_HASH_FAILED",
      "/my-loans",
    ],
  ],
])("%j", (payload, about, expected, followed = expected[3]) => {
  const notification = { count: 1, payload: payload as NotificationEventPayload, ...about };
  const { title, body, tag, url } = renderNotification(notification);
  expect([title, body, tag, url]).toEqual(expected);
  expect(notificationLink(notification)).toBe(followed);
});

test("a search finds what a voicemail says", () => {
  const payload = { kind: "voicemail", from: "+1614", callId: "C", transcription: "My RATE Lock" };
  expect(notificationSearchText({ count: 1, payload: payload as NotificationEventPayload })).toBe(
    "new voicemail a new voicemail from +1614 is ready to play. my rate lock",
  );
});
