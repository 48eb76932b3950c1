import { api } from "@velto/backend/convex/_generated/api";
import { convex } from "./backend-client";

/** By how much the backend's clock is ahead of this computer's, which may be minutes off. */
let ahead = 0;

/** The backend's time, also without a connection. */
export const backendTime = (): number => Date.now() + ahead;

/** Waits as long as there is no connection. */
export const askBackendTime = (): Promise<number> => convex.query(api.callers.clock, { asked: Date.now() });

/** Compares the clocks at each connection. */
export function followBackendClock(): () => void {
  let compared: number | undefined;
  const compare = async () => {
    const { isWebSocketConnected, connectionCount } = convex.connectionState();
    if (!isWebSocketConnected || connectionCount === compared) return;
    compared = connectionCount;
    ahead = (await askBackendTime()) - Date.now();
  };
  // Without an answer the earlier difference holds.
  const follow = () => void compare().catch(() => {});
  follow();
  return convex.subscribeToConnectionState(follow);
}
