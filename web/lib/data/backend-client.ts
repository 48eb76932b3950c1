import { ConvexReactClient } from "convex/react";
import { desktop } from "../desktop";
import { readableError } from "./readable-error";

const rethrow = (error: unknown): never => {
  throw readableError(error);
};

/** The hooks of the client library call the same methods, and so fail with the same sentences. */
class BackendClient extends ConvexReactClient {
  override query: ConvexReactClient["query"] = (...call) => super.query(...call).catch(rethrow);
  override mutation: ConvexReactClient["mutation"] = (...call) => super.mutation(...call).catch(rethrow);
  override action: ConvexReactClient["action"] = (...call) => super.action(...call).catch(rethrow);
}

/** The one live connection of the page. */
export const convex = new BackendClient(desktop.config.convexUrl, {
  // Queries wait for the first token: one sent before it would fail and show its error.
  expectAuth: true,
  initialAuthTokenReuse: true,
  // It would refuse to close or reload the window while a mutation is under way.
  unsavedChangesWarning: false,
});
