import { ConvexReactClient } from "convex/react";
import { desktop } from "../desktop";
import { readableError } from "./readable-error";

/** Also for calls that fail at once, as a query does whose failure is known already. */
async function readably<Result>(call: () => Promise<Result>): Promise<Result> {
  try {
    return await call();
  } catch (error) {
    throw readableError(error);
  }
}

/** The hooks of the client library call the same methods, and so fail with the same sentences. */
class BackendClient extends ConvexReactClient {
  override query: ConvexReactClient["query"] = (...call) => readably(() => super.query(...call));
  override mutation: ConvexReactClient["mutation"] = (...call) => readably(() => super.mutation(...call));
  override action: ConvexReactClient["action"] = (...call) => readably(() => super.action(...call));
}

/** The one live connection of the page. */
export const convex = new BackendClient(desktop.config.convexUrl, {
  // Queries wait for the first token: one sent before it would fail and show its error.
  expectAuth: true,
  initialAuthTokenReuse: true,
  // It would refuse to close or reload the window while a mutation is under way.
  unsavedChangesWarning: false,
});
