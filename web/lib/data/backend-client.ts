import { ConvexReactClient } from "convex/react";
import { desktop } from "../desktop";
import { readableError } from "./readable-error";

/** The one live connection of the page. */
export const convex = withReadableErrors(
  new ConvexReactClient(desktop.config.convexUrl, {
    // Queries wait for the first token: one sent before it would fail and show its error.
    expectAuth: true,
    initialAuthTokenReuse: true,
    // It would refuse to close or reload the window while a mutation is under way.
    unsavedChangesWarning: false,
  }),
);

/** Also for the hooks of the client library, which call the same methods. */
function withReadableErrors(client: ConvexReactClient): ConvexReactClient {
  const rethrow = (error: unknown): never => {
    throw readableError(error);
  };
  const { query, mutation, action } = client;
  client.query = ((...call: Parameters<typeof query>) => query.apply(client, call).catch(rethrow)) as typeof query;
  client.mutation = ((...call: Parameters<typeof mutation>) =>
    mutation.apply(client, call).catch(rethrow)) as typeof mutation;
  client.action = ((...call: Parameters<typeof action>) => action.apply(client, call).catch(rethrow)) as typeof action;
  return client;
}
