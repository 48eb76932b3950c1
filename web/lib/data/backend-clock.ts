import { api } from "@velto/backend/convex/_generated/api";
import { convex } from "./backend-client";

/** By how much the backend's clock is ahead of this computer's, which may be minutes off. */
let ahead = 0;

/** The backend's time, also without a connection. */
export const backendTime = (): number => Date.now() + ahead;

/** Compares the clocks at each connection. */
export function followBackendClock(): () => void {
  let compared: number | undefined;
  const compare = async () => {
    const { isWebSocketConnected, connectionCount } = convex.connectionState();
    if (!isWebSocketConnected || connectionCount === compared) return;
    compared = connectionCount;
    const now = await convex.mutation(api.callers.now, {});
    ahead = now - Date.now();
  };
  // Without an answer the earlier difference holds.
  const follow = () => void compare().catch(() => {});
  follow();
  return convex.subscribeToConnectionState(follow);
}
