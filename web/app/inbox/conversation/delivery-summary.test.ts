import { expect, test } from "vitest";
import type { SmsMessageRow, SmsRow } from "../data/rows";
import { smsDeliverySummary } from "./delivery-summary";

type Deliveries = { participantId: string; status: string; reason?: string }[];

const people = [
  { _id: "ada", name: "Ada Thornquist", phoneNumber: "+18045550101" },
  { _id: "ben", name: "", phoneNumber: "+18045550102" },
  { _id: "eve", name: "Eve Marlow", phoneNumber: "+18045550103" },
] as unknown as SmsRow["participants"];

test.each<[Deliveries, object | undefined]>([
  [[{ participantId: "ada", status: "send" }], undefined],
  [[{ participantId: "ada", status: "delivered" }], { text: "1/3 Delivered", lost: "" }],
  [
    [
      { participantId: "ada", status: "read" },
      { participantId: "ben", status: "failed", reason: "They opted out." },
      { participantId: "eve", status: "undelivered" },
    ],
    { text: "1/3 Delivered · 2 Failed", lost: "(804) 555-0102: They opted out.\nEve Marlow" },
  ],
])("a group's text says whom it reached, and whom not: %j", (deliveries, summary) => {
  const providerParts = [{ state: "accepted", deliveries }] as SmsMessageRow["providerParts"];
  expect(smsDeliverySummary({ providerParts }, people)).toEqual(summary);
});
