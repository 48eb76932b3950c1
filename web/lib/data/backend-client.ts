import { ConvexReactClient } from "convex/react";
import type { BaseConvexClient } from "convex/browser";
import { type FunctionReference, getFunctionName } from "convex/server";
import { desktop } from "../desktop";
import { isGone, readableError } from "./readable-error";

/** Also catches calls that throw at once, as a query does whose failure is cached. */
async function readably<Result>(call: () => Promise<Result>): Promise<Result> {
  try {
    return await call();
  } catch (error) {
    throw readableError(error);
  }
}

/** In a millisecond. The backend counts time in them. */
const NANOSECONDS = 1_000_000;

/** Called when the backend has answered a change, with the failure if it refused. */
export type Answered = (failure?: unknown) => void;
type Keep = (write: FunctionReference<"mutation">, args: object) => Answered;
let keep: Keep = () => () => {};

/** Called for each change that is sent. It returns the function that is called with the answer. */
export const setOutbox = (by: Keep): void => void (keep = by);

const ownChange = new Set<() => void>();

/** The client library's hooks call the same methods, so their failures get the same sentences. */
class BackendClient extends ConvexReactClient {
  override query: ConvexReactClient["query"] = (...call) => readably(() => super.query(...call));
  override mutation: ConvexReactClient["mutation"] = async (...call) => {
    const write = call[0] as FunctionReference<"mutation">;
    const answered = keep(write, call[1] ?? {});
    try {
      const result = await readably(() => super.mutation(...call));
      answered();
      for (const listener of ownChange) listener();
      return result;
    } catch (error) {
      answered(error);
      // A colleague has deleted the record first, so what was asked for has happened.
      if (isGone(error) && getFunctionName(write).endsWith(":remove")) return null as never;
      throw error;
    }
  };
  override action: ConvexReactClient["action"] = (...call) => readably(() => super.action(...call));

  /** Called when the backend has carried out a change that this page has sent. */
  onOwnChange(listener: () => void): void {
    ownChange.add(listener);
  }

  /** The time up to which this page has seen the changes of others, by the backend's clock, in milliseconds. */
  changesUntil(): number {
    const { sync } = this as unknown as { sync: BaseConvexClient };
    const { high, low } = sync.getMaxObservedTimestamp() ?? { high: 0, low: 0 };
    return (high * 2 ** 32 + (low >>> 0)) / NANOSECONDS;
  }
}

/**
 * The one live connection of the page. Don't use it while modules load: a connection that opens before the sign-in
 * never identifies the member, and breaks with the first change.
 */
export const convex = new BackendClient(desktop.config.convexUrl, {
  // Queries wait for the first token: a query sent before it would fail and show its error.
  expectAuth: true,
  initialAuthTokenReuse: true,
  // With the client's own warning the window couldn't be closed or reloaded during a change.
  unsavedChangesWarning: false,
});
