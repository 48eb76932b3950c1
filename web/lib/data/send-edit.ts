import { toastManager } from "@velto/ui/components/toast";
import { newerValueCameAt } from "@velto/ui/lib/input/edited-meanwhile";
import { sameValue } from "@velto/utils/same-value";
import { convex } from "./backend-client";
import { BackendError, isRefusal } from "./readable-error";
import { retries, showFailure } from "./show-failure";

/** What somebody saw in the fields that they changed, and when that was. */
export interface BaseValues {
  fields: Record<string, unknown>;
  at: number;
  connection: number;
}

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** Functions take changed fields as arguments of their own or in objects such as `update`. */
const changedFields = (args: object): Record<string, unknown> =>
  Object.assign({}, args, ...Object.values(args).filter(isPlain)) as Record<string, unknown>;

/** What follows from an own edit comes so soon after it. */
const OWN_EFFECTS = 5000;
let editedAt = -Infinity;

/** A colleague's value that came while somebody typed is newer than what is typed. */
const isOvertaken = () => (newerValueCameAt() ?? -Infinity) > editedAt + OWN_EFFECTS;

/** Remembers the fields that an edit changes as the record shows them now, or as nothing where the writer saw older ones. */
export function baseValuesOf(record: object | null | undefined, args: object): BaseValues | undefined {
  if (!record) return undefined;
  const shown = (isOvertaken() ? {} : record) as Record<string, unknown>;
  // An empty field was seen too, and a missing member wouldn't arrive.
  return baseOf(Object.fromEntries(Object.keys(changedFields(args)).map((name) => [name, shown[name] ?? null])));
}

const baseOf = (fields: BaseValues["fields"]): BaseValues => ({
  fields,
  at: isOvertaken() ? 0 : Date.now(),
  connection: convex.connectionState().connectionCount,
});

/** A deletion takes all of its record: what counts is until when this page has seen what others changed. */
export const baseOfDeletion = (): BaseValues => baseOf({ changesUntil: convex.changesUntil() });

/** While the line holds, an answer takes less. */
const LONGEST_WAIT = 3000;

export const hasWaited = ({ at, connection }: BaseValues) =>
  Date.now() - at > LONGEST_WAIT || convex.connectionState().connectionCount !== connection;

/** By this code the backend says that others have changed fields since. */
const isNewer = (error: unknown): error is BackendError => error instanceof BackendError && error.code === "newer";

/**
 * Sends an edit with what its writer saw. With everybody online the last edit counts. One that had to wait for the line
 * leaves alone what others have stored meanwhile; its writer reads both values and may still choose the own one.
 */
export async function sendEdit<Args extends object, Result>(
  send: (args: Args) => Promise<Result>,
  args: Args,
  base: BaseValues | undefined,
): Promise<Result> {
  if (!base) return send(args);
  const { fields } = base;
  try {
    return await send({ ...args, seen: { fields } }).finally(() => (editedAt = Date.now()));
  } catch (error) {
    if (!isNewer(error)) {
      if (isRefusal(error)) keepRefused(args, fields);
      throw error;
    }
    const stood = withoutRefused(args, fields);
    if (stood) return sendEdit(send, args, { ...base, fields: stood });
    const isLate = hasWaited(base);
    const result = await send({ ...args, seen: { fields, newer: isLate ? "keep" : "replace" } });
    if (!isLate) return result;
    // What the edit changed besides is stored, and may have been changed again by the time somebody chooses.
    const own = { ...changedFields(args), ...pick(fields, error.fields) };
    const useOwn = () => send({ ...args, seen: { fields: own, newer: "replace" } });
    showNewer({ description: error.message, record: recordsOf(args).join(" "), fields: error.fields }, useOwn);
    return result;
  }
}

/**
 * What a rule has refused, and what stood there before. Without a line its writer corrects it before anybody can say so,
 * and sees the refused value meanwhile: it would pass for one that somebody else has changed back.
 */
const refused = new Map<string, { value: unknown; before: unknown }>();

const placeOf = (args: object, field: string) => `${recordsOf(args).join(" ")} ${field}`;

function keepRefused(args: object, seen: BaseValues["fields"]): void {
  const before = withoutRefused(args, seen) ?? seen;
  const change = changedFields(args);
  for (const field of Object.keys(seen))
    if (!sameValue(change[field], before[field]))
      refused.set(placeOf(args, field), { value: change[field] ?? null, before: before[field] });
}

/** What was seen, with what stood there before in place of refused values; nothing where there are none. */
function withoutRefused(args: object, seen: BaseValues["fields"]): BaseValues["fields"] | undefined {
  const found = Object.entries(seen).flatMap(([field, value]) => {
    const own = refused.get(placeOf(args, field));
    return own && sameValue(own.value, value) ? [[field, own.before]] : [];
  });
  return found.length > 0 ? { ...seen, ...(Object.fromEntries(found) as BaseValues["fields"]) } : undefined;
}

/** The ids of what an edit is about. */
const recordsOf = (args: object): string[] =>
  Object.entries(args).flatMap(([name, id]) => (/^id$|Id$/.test(name) ? [String(id)] : []));

/** Of a member of a record, such as "address.city", the whole record was seen. */
const pick = (fields: BaseValues["fields"], names: readonly string[]) =>
  Object.fromEntries(names.map((name) => name.split(".")[0]!).map((name) => [name, fields[name] ?? null]));

/** What an edit of a record changes, whatever it changes it to. */
export const changeOf = (args: object): string =>
  JSON.stringify(
    Object.entries(args).map(([name, value]) => {
      if (/(id|key)$/i.test(name)) return [name, value];
      return typeof value === "object" && value !== null ? [name, Object.keys(value)] : name;
    }),
  );

interface Newer {
  description: string;
  record: string;
  fields: readonly string[];
}

const notices = new Map<string, Newer>();

function closeNotice(id: string): void {
  notices.delete(id);
  toastManager.close(id);
}

/**
 * Stays until it is read. What was typed letter by letter into a field is told once, with its last letter, also when
 * other fields have changed along with it.
 */
function showNewer(notice: Newer, replace: () => Promise<unknown>): void {
  const { description, record, fields } = notice;
  const id = ["newer", record, ...fields].join(" ");
  for (const [other, shown] of notices)
    if (other !== id && shown.record === record && shown.fields.every((field) => fields.includes(field)))
      closeNotice(other);
  notices.set(id, notice);
  const isDeletion = fields.length === 0;
  if (isDeletion) retries.add(id);
  const onClick = () => {
    closeNotice(id);
    replace().catch((error: unknown) => {
      showFailure({ title: isDeletion ? "Couldn't Delete It" : "Couldn't Use Your Value" }, error);
      // The own value stands nowhere else.
      showNewer(notice, replace);
    });
  };
  const actionProps = { children: isDeletion ? "Delete" : "Use Mine", onClick };
  const title = isDeletion ? "Not Deleted" : "Newer Value Kept";
  toastManager.add({ id, type: "info", title, description, timeout: 0, actionProps });
}
