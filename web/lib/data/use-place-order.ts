import { api } from "@velto/backend/convex/_generated/api";
import { useConvex } from "convex/react";
import { BackendError } from "./readable-error";

/** Whoever waits longer has no line to order over. */
const LONGEST_ANSWER = 4000;

const OFFLINE = "You have no connection, so nothing was ordered. Try again once you're back online.";

/**
 * For orders that cost money or mark a credit file, which are sent now or not at all: `order({ …, placedAt: await place()
 * })`. Fails at once without a connection; what the line holds up afterwards the backend refuses by this time.
 */
export function usePlaceOrder(): () => Promise<number> {
  const client = useConvex();
  return async () => {
    const refuse = () => {
      throw new BackendError(OFFLINE, { cause: undefined });
    };
    if (!client.connectionState().isWebSocketConnected) refuse();
    const silence = new Promise<void>((end) => setTimeout(end, LONGEST_ANSWER)).then(refuse);
    return Promise.race([client.mutation(api.callers.now, {}), silence]);
  };
}
