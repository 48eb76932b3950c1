import { api } from "@velto/backend/convex/_generated/api";
import { useEffect, useState } from "react";
import { convex } from "@/lib/data/backend-client";
import { useQuery } from "@/lib/data/queries";
import { desktop } from "@/lib/desktop";

const INTERVAL_MS = 10_000;

/**
 * Joins the members who have the loan open, for as long as this window shows it. Empty until the backend has answered.
 */
export function usePresence(roomId: string, userId: string) {
  const [room, setRoom] = useState<{ id: string; token: string }>();
  useEffect(() => stayPresent({ roomId, userId }, (token) => setRoom({ id: roomId, token })), [roomId, userId]);
  return useQuery(api.presence.list, room?.id === roomId ? { roomToken: room.token } : "skip") ?? [];
}

function stayPresent(who: { roomId: string; userId: string }, onRoom: (token: string) => void): () => void {
  const sessionId = crypto.randomUUID();
  let sessionToken: string | undefined;
  let timer: ReturnType<typeof setInterval> | undefined;
  let isBeating = false;

  const leave = () => {
    if (sessionToken) void convex.mutation(api.presence.disconnect, { sessionToken }).catch(() => {});
    sessionToken = undefined;
  };
  const beat = async () => {
    // While offline one of them waits, and the others would only pile up behind it.
    if (isBeating) return;
    isBeating = true;
    try {
      const answer = await convex.mutation(api.presence.heartbeat, { ...who, sessionId, interval: INTERVAL_MS });
      ({ sessionToken } = answer);
      // Answered after the member had gone.
      if (timer === undefined) leave();
      else onRoom(answer.roomToken);
    } catch {
      // The next one tries again.
    } finally {
      isBeating = false;
    }
  };
  const stop = () => {
    clearInterval(timer);
    timer = undefined;
    leave();
  };
  const follow = () => {
    if (document.visibilityState === "hidden") return stop();
    timer ??= setInterval(() => void beat(), INTERVAL_MS);
    void beat();
  };
  const unload = () => {
    if (!sessionToken) return;
    const body = JSON.stringify({ path: "presence:disconnect", args: { sessionToken }, format: "json" });
    const headers = { "Content-Type": "application/json" };
    void fetch(`${desktop.config.convexUrl}/api/mutation`, { method: "POST", keepalive: true, headers, body }).catch(
      () => {},
    );
  };

  follow();
  document.addEventListener("visibilitychange", follow);
  window.addEventListener("pagehide", unload);
  return () => {
    document.removeEventListener("visibilitychange", follow);
    window.removeEventListener("pagehide", unload);
    stop();
  };
}
