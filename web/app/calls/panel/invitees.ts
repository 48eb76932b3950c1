import type { api } from "@velto/backend/convex/_generated/api";
import { worksHere } from "@velto/definitions/rights";
import { parseAnyPhone } from "@velto/utils/phone";
import { holdsTyped } from "@velto/utils/search-text";
import type { FunctionArgs, FunctionReturnType } from "convex/server";
import type { useMemberNames } from "@/lib/names/use-member-names";
import type { CallInfo, Participant } from "./call-details";

type Call = CallInfo["voiceCall"];
type Member = FunctionReturnType<typeof api.organizationMemberships.list>[number];
type Invitation = FunctionArgs<typeof api.voiceCallParticipants.invite>["participants"][number];

export const MOST_INVITED = 20;

/** A person who can be added to a call. */
export interface Invitee {
  id: string;
  label: string;
  target: Invitation["target"];
}

/** A number that was typed first, then the members whose name fits. */
export function findInvitees(
  search: string,
  call: Call,
  participants: readonly Participant[],
  members: readonly Member[],
  nameOf: ReturnType<typeof useMemberNames> = (_, fullName) => fullName,
): Invitee[] {
  const present = participants.filter(({ status }) => status !== "failed");
  const phone = parseAnyPhone(search);
  const other = call.direction === "inbound" ? call.from : call.to;
  const isNew = phone && phone.e164 !== other && !present.some(({ phoneNumber }) => phoneNumber === phone.e164);
  return [
    ...(isNew ? [{ id: phone.e164, label: phone.formatted, target: { phoneNumber: phone.e164 } }] : []),
    ...members
      .filter(worksHere)
      .filter(
        ({ _id, fullName }) =>
          _id !== call.membershipId &&
          !present.some(({ membershipId }) => membershipId === _id) &&
          holdsTyped([fullName, nameOf(_id, "")], search),
      )
      .map(({ _id, fullName }) => ({ id: _id, label: nameOf(_id, fullName), target: { membershipId: _id } })),
  ];
}

/** The rows of people who are about to be rung. */
export const ringing = (call: Call, invitees: readonly (Invitee & { requestId: string })[]): Participant[] =>
  invitees.map(({ requestId, label, target }) => ({
    ...target,
    // There is no stored row yet; the one that follows has the same request id.
    _id: requestId as Participant["_id"],
    _creationTime: Date.now(),
    requestId,
    displayName: label,
    label: `invite:${requestId}`,
    orgId: call.orgId,
    voiceCallId: call._id,
    sequenceNumber: -1,
    status: "ringing",
    held: false,
    muted: false,
    speaking: false,
    isSelf: false,
    personKey: "membershipId" in target ? target.membershipId : target.phoneNumber,
  }));
