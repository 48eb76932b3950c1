import type { SnapshotCall } from "@velto/voice/state/snapshot";
import { expect, test } from "vitest";
import { type CallInfo, callRights, describeCall, type Participant } from "./call-details";

const call = (fields: Partial<SnapshotCall> = {}): SnapshotCall => ({
  id: "c",
  direction: "outbound",
  status: "open",
  held: false,
  muted: false,
  deviceId: "call:c",
  to: "+16145550150",
  ...fields,
});
const record = (fields: Partial<CallInfo["voiceCall"]> = {}, displayName = "") =>
  ({
    voiceCall: { direction: "outbound", status: "connected", to: "+16145550150", membershipId: "me", ...fields },
    displayName,
    loanKey: "",
  }) as CallInfo;
const other = (fields: Partial<Participant> = {}) =>
  ({ isSelf: false, status: "connected", held: false, muted: false, speaking: false, ...fields }) as Participant;

test.each<[string, SnapshotCall, CallInfo | undefined, Participant[], string, string]>([
  ["incoming", call({ direction: "inbound", status: "ringing" }), record(), [], "Incoming Call", "listening"],
  [
    "reconnecting",
    call({ status: "reconnecting" }),
    record({ status: "completed" }),
    [],
    "Reconnecting…",
    "connecting",
  ],
  ["over in the record", call(), record({ status: "completed" }), [], "Call Ended", "disabled"],
  ["asked to hold", call(), record(), [other({ requestedHeld: true })], "On Hold", "idle"],
  ["one of two held", call(), record(), [other({ held: true }), other()], "Connected", "listening"],
  ["held by the other side", call(), record(), [other({ isSelf: true, held: true })], "On Hold", "idle"],
  ["another call is active", call({ held: true }), record(), [other()], "Inactive Call", "idle"],
  ["no record yet", call({ status: "creating", held: true }), undefined, [], "Connecting…", "connecting"],
  ["open here, rings there", call(), record({ status: "ringing" }), [], "Ringing…", "thinking"],
  ["somebody speaks", call(), record(), [other({ speaking: true })], "Connected", "speaking"],
  ["speaks while muted", call(), record(), [other({ speaking: true, muted: true })], "Connected", "listening"],
  ["a machine", call(), record({ answeredBy: "machine_start" }), [], "Voicemail", "listening"],
  [
    "message",
    call(),
    record({ answeredBy: "fax", voicemailDropRequested: true }),
    [],
    "Leaving Voicemail…",
    "listening",
  ],
])("%s", (_name, live, info, participants, status, orbState) => {
  expect(describeCall(live, info, participants)).toMatchObject({ status, orbState });
});

test("a call is named by its record, its caller, its number, in this order", () => {
  expect(describeCall(call({ displayName: "Camila" }), record({}, "Camila Ortuzar"), []).name).toBe("Camila Ortuzar");
  expect(describeCall(call({ displayName: "+16145550150" }), record(), []).name).toBe("(614) 555-0150");
  expect(describeCall(call({ to: undefined }), undefined, undefined)).toMatchObject({
    name: "Unknown Caller",
    phone: undefined,
  });
  const own = other({ isSelf: true, membershipId: "me" as never });
  const caleb = other({ membershipId: "caleb" as never, displayName: "Caleb" });
  const named = (...rest: Participant[]) => describeCall(call(), record({}, "Dante"), [own, caleb, ...rest]).name;
  expect([named(other()), named()], "once Dante has left").toEqual(["Dante", "Caleb"]);
});

test("only the owner of a connected call manages it", () => {
  const rights = (info: CallInfo, live = call(), member = "me") => {
    const { mayManage, mayLeaveVoicemail, hasSound } = callRights(live, describeCall(live, info, [other()]), member);
    return [mayManage, mayLeaveVoicemail, hasSound];
  };
  expect(rights(record({ participantCallSid: "x" }))).toEqual([true, true, true]);
  expect(rights(record({ participantCallSid: "x", voicemailInstruction: "none" }))).toEqual([true, false, true]);
  expect(rights(record(), call(), "colleague")).toEqual([false, false, true]);
  expect(rights(record({ status: "completed" }), call({ held: true }))).toEqual([false, false, false]);
});
