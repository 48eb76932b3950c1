import { ConvexReactClient } from "convex/react";
import type { BaseConvexClient } from "convex/browser";
import { type FunctionReference, getFunctionName } from "convex/server";
import { desktop } from "../desktop";
import { isGone, readableError } from "./readable-error";

/** Also for calls that fail at once, as a query does whose failure is known already. */
async function readably<Result>(call: () => Promise<Result>): Promise<Result> {
  try {
    return await call();
  } catch (error) {
    throw readableError(error);
  }
}

/** In a millisecond. The backend counts time in them. */
const NANOSECONDS = 1_000_000;

/** Hears that a change was answered, and of the failure where it was one. */
export type Answered = (failure?: unknown) => void;
type Keep = (write: FunctionReference<"mutation">, args: object) => Answered;
let keep: Keep = () => () => {};

/** Hears of each change that is sent, and through what it gives back that the change was answered. */
export const setOutbox = (by: Keep): void => void (keep = by);

/** The hooks of the client library call the same methods, and so fail with the same sentences. */
class BackendClient extends ConvexReactClient {
  override query: ConvexReactClient["query"] = (...call) => readably(() => super.query(...call));
  override mutation: ConvexReactClient["mutation"] = async (...call) => {
    const write = call[0] as FunctionReference<"mutation">;
    const answered = keep(write, call[1] ?? {});
    try {
      const result = await readably(() => super.mutation(...call));
      answered();
      return result;
    } catch (error) {
      answered(error);
      // A colleague was quicker: what was asked for has happened.
      if (isGone(error) && getFunctionName(write).endsWith(":remove")) return null as never;
      throw error;
    }
  };
  override action: ConvexReactClient["action"] = (...call) => readably(() => super.action(...call));

  /** Until when this page has seen what others changed, by the backend's clock, in milliseconds. */
  changesUntil(): number {
    const { sync } = this as unknown as { sync: BaseConvexClient };
    const { high, low } = sync.getMaxObservedTimestamp() ?? { high: 0, low: 0 };
    return (high * 2 ** 32 + (low >>> 0)) / NANOSECONDS;
  }
}

/**
 * The one live connection of the page. Modules leave it alone while they load: opened before somebody is signed in, it never
 * says who it is, and breaks with the first change.
 */
export const convex = new BackendClient(desktop.config.convexUrl, {
  // Queries wait for the first token: one sent before it would fail and show its error.
  expectAuth: true,
  initialAuthTokenReuse: true,
  // The client's own warning would refuse to close or reload the window while a mutation is under way.
  unsavedChangesWarning: false,
});
