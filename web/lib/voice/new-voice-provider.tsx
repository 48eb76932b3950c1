import { toastManager } from "@velto/ui/components/toast";
import { availableMessage } from "@velto/voice/bridge/messages";
import { lazyVoiceClient } from "@velto/voice/client/lazy-voice-client";
import { useVoiceState } from "@velto/voice/react/use-voice";
import { VoiceProvider } from "@velto/voice/react/voice-provider";
import { type ReactNode, Suspense, useCallback, useEffect, useState } from "react";
import { useShownSession } from "@/lib/auth/use-auth";
import { holdSession } from "@/lib/data/save-before-leaving";
import { desktop } from "@/lib/desktop";
import { VoiceAvailability } from "./voice-enabled";

/** Event on the window, with a call's id, that brings that call's floating window to the front. */
export const SHOW_CALL = "desktop:show-call";

/** Gives the workspace its telephone, with one client for each session and organisation. */
export function NewVoiceProvider({ children }: { children?: ReactNode }) {
  useShowCall();
  useAvailableNotice();
  const session = useShownSession();
  const identity = session ? `${session.session.id}:${session.session.activeOrganizationId ?? ""}` : "signed-out";

  // The result for one session says nothing about the next.
  const [availability, setAvailability] = useState({ enabled: false, sessionKey: identity });
  const setEnabled = useCallback((enabled: boolean) => setAvailability({ enabled, sessionKey: identity }), [identity]);
  const createClient = useCallback(
    () => lazyVoiceClient(async () => (await import("./desktop-voice-client")).createDesktopVoiceClient(identity)),
    [identity],
  );

  return (
    <VoiceProvider
      sessionKey={identity}
      enabled={availability.enabled && availability.sessionKey === identity}
      createClient={createClient}
    >
      <Suspense>
        <VoiceAvailability key={identity} setEnabled={setEnabled} />
      </Suspense>
      <CallHold />
      {children}
    </VoiceProvider>
  );
}

/** Asks a member who is on a call before they sign out. */
function CallHold() {
  const isOnCall = useVoiceState(({ calls }) =>
    Object.values(calls).some(({ direction, status }) => direction === "outbound" || status !== "ringing"),
  );
  useEffect(() => (isOnCall ? holdSession() : undefined), [isOnCall]);
  return null;
}

function useShowCall(): void {
  useEffect(() => {
    const show = (event: Event) => {
      const { detail: callId } = event as CustomEvent<unknown>;
      if (typeof callId !== "string") return;
      desktop.showCall(callId).catch(() =>
        toastManager.add({
          type: "error",
          title: "Unable to Open Call",
          description: "This call is no longer available.",
        }),
      );
    };
    window.addEventListener(SHOW_CALL, show);
    return () => window.removeEventListener(SHOW_CALL, show);
  }, []);
}

/** The audio page is ready, perhaps after a crash: clients that lost it look for it again. */
function useAvailableNotice(): void {
  useEffect(() => desktop.onVoiceAvailable(() => window.postMessage(availableMessage, "/")), []);
}
