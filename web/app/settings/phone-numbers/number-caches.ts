import { api } from "@velto/backend/convex/_generated/api";
import { matchesNumberSearch, noSendingReason } from "@velto/definitions/phone-numbers";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs, FunctionReturnType } from "convex/server";

export type TelephonyNumber = FunctionReturnType<typeof api.telephonyNumbers.list>["page"][number];
export type NumberMember = FunctionReturnType<typeof api.telephonyNumbers.members>[number];
export type NumberAssignment = TelephonyNumber["assignment"];
export type NumberPool = NumberAssignment["type"];

/** Shows a number's new holder in the lists of both pools, among the members, and in the member's own inbox. */
export function optimisticallyAssignNumber(
  store: OptimisticLocalStore,
  { numberId, assignment }: FunctionArgs<typeof api.telephonyNumbers.assign>,
): void {
  const lists = store.getAllQueries(api.telephonyNumbers.list);
  const old = lists.flatMap(({ value }) => value?.page ?? []).find(({ _id }) => _id === numberId);
  if (!old) return;
  const members = store.getQuery(api.telephonyNumbers.members, {});
  const assignee =
    assignment.type === "personal" ? members?.find(({ _id }) => _id === assignment.membershipId) : undefined;
  const number: TelephonyNumber = {
    ...old,
    assignment,
    assigneeName: assignee?.fullName,
    assigneeEmail: assignee?.email,
    // Each pool is registered for texts by itself, so a number that changes its pool has to wait for the registration
    // again.
    smsReady: assignment.type === old.assignment.type && old.smsReady,
  };
  for (const { args, value } of lists) {
    if (value)
      store.setQuery(api.telephonyNumbers.list, args, { ...value, page: updateList(value.page, number, args) });
  }
  if (members) {
    store.setQuery(
      api.telephonyNumbers.members,
      {},
      members.map((member) => updateMember(member, number, assignee)),
    );
  }
  updateViewer(store, number);
}

function updateList(
  page: TelephonyNumber[],
  number: TelephonyNumber,
  { type, searchQuery, paginationOpts }: FunctionArgs<typeof api.telephonyNumbers.list>,
): TelephonyNumber[] {
  const belongs = type === number.assignment.type && matchesNumberSearch(number, searchQuery);
  if (belongs && page.some(({ _id }) => _id === number._id)) {
    return page.map((row) => (row._id === number._id ? number : row));
  }
  const others = page.filter(({ _id }) => _id !== number._id);
  return belongs && paginationOpts.cursor === null ? [number, ...others] : others;
}

function updateMember(
  member: NumberMember,
  { _id, number }: TelephonyNumber,
  assignee: NumberMember | undefined,
): NumberMember {
  if (member._id === assignee?._id) return { ...member, assignedNumber: number, assignedNumberId: _id };
  const { assignedNumber: _number, assignedNumberId, ...rest } = member;
  return assignedNumberId === _id ? rest : member;
}

function updateViewer(store: OptimisticLocalStore, { _id, number, assignment, enabled, smsReady }: TelephonyNumber) {
  const viewer = store.getQuery(api.sms.viewer, {});
  const isTheirs = assignment.type === "personal" && assignment.membershipId === viewer?.membershipId;
  if (!viewer || (!isTheirs && viewer.number?.id !== _id)) return;
  const own = isTheirs ? { id: _id, phoneNumber: number, ready: enabled && smsReady } : null;
  const sendDisabledReason = noSendingReason(own);
  store.setQuery(
    api.sms.viewer,
    {},
    {
      ...viewer,
      number: own,
      canSend: sendDisabledReason === null,
      sendDisabledReason,
    },
  );
}
