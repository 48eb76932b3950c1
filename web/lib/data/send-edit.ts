import { toastManager } from "@velto/ui/components/toast";
import { convex } from "./backend-client";
import { BackendError } from "./readable-error";

/** What somebody saw in the fields that they changed, and when that was. */
export interface Sight {
  fields: Record<string, unknown>;
  at: number;
  connection: number;
}

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** Functions take changed fields as arguments of their own or in objects such as `update`. */
const changedFields = (args: object): string[] =>
  [args, ...Object.values(args).filter(isPlain)].flatMap((fields) => Object.keys(fields));

/** Remembers the fields that an edit changes as the record shows them now. */
export function sightOf(record: object | null | undefined, args: object): Sight | undefined {
  if (!record) return undefined;
  const shown = record as Record<string, unknown>;
  return {
    // An empty field was seen too, and a missing member wouldn't arrive.
    fields: Object.fromEntries(changedFields(args).map((name) => [name, shown[name] ?? null])),
    at: Date.now(),
    connection: convex.connectionState().connectionCount,
  };
}

/** While the line holds, an answer takes less. */
const LONGEST_WAIT = 3000;

const hasWaited = ({ at, connection }: Sight) =>
  Date.now() - at > LONGEST_WAIT || convex.connectionState().connectionCount !== connection;

/** By this code the backend says that others have changed the field since. */
const isNewer = (error: unknown) => error instanceof BackendError && error.code === "newer";

/**
 * Sends an edit with what its writer saw. With everybody online the last edit counts. One that had to wait for the line
 * leaves alone what others have stored meanwhile, and its writer reads both values.
 */
export async function sendEdit<Args extends object, Result>(
  send: (args: Args) => Promise<Result>,
  args: Args,
  sight: Sight | undefined,
): Promise<Result> {
  if (!sight) return send(args);
  const { fields } = sight;
  try {
    return await send({ ...args, seen: { fields } });
  } catch (error) {
    if (!isNewer(error)) throw error;
    const isLate = hasWaited(sight);
    const result = await send({ ...args, seen: { fields, newer: isLate ? "keep" : "replace" } });
    if (isLate) showNewer((error as BackendError).message, [...recordsOf(args), ...Object.keys(fields)]);
    return result;
  }
}

/** The ids of what an edit is about. */
const recordsOf = (args: object): string[] =>
  Object.entries(args).flatMap(([name, id]) => (/^id$|Id$/.test(name) ? [String(id)] : []));

/** Stays until it is read. What was typed letter by letter into a field is told once, with its last letter. */
function showNewer(description: string, place: readonly string[]): void {
  toastManager.add({
    id: ["newer", ...place].join(" "),
    type: "info",
    title: "Newer Value Kept",
    description,
    timeout: 0,
  });
}
