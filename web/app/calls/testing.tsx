import { TooltipProvider } from "@velto/ui/components/tooltip";
import { ToastProvider } from "@velto/ui/components/toast";
import type { VoiceActions, VoiceClient } from "@velto/voice/client/voice-client";
import { VoiceProvider } from "@velto/voice/react/voice-provider";
import { initialVoiceSnapshot, type SnapshotCall, type VoiceSnapshot } from "@velto/voice/state/snapshot";
import { type FunctionReference, getFunctionName } from "convex/server";
import type { ReactNode } from "react";
import { render } from "vitest-browser-react";
import { SignedIn } from "@/testing/signed-in";
import { openRouter, WithRouter } from "@/testing/with-router";

export const liveCall = (fields: Partial<SnapshotCall> & { id: string }): SnapshotCall => ({
  direction: "outbound",
  status: "open",
  held: false,
  muted: false,
  deviceId: "d",
  ...fields,
});

/** Shows a part of the telephone on a runtime that only records what it is asked. */
export async function showWithVoice(children: ReactNode, answer: (name: string, args: unknown) => unknown) {
  const log: unknown[][] = [];
  const listeners = new Set<() => void>();
  let snapshot = initialVoiceSnapshot;
  const client: VoiceClient = {
    actions: new Proxy({} as VoiceActions, {
      get: (_, name) => async (first: unknown) => {
        log.push([name, first]);
        return { status: "success" };
      },
    }),
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    getSnapshot: () => snapshot,
    getServerSnapshot: () => snapshot,
    inputLevel: { current: 0 },
    getCallOutputLevel: () => 0,
    start: () => undefined,
    dispose: async () => undefined,
  };
  const backend = {
    mutation: async (reference: FunctionReference<"mutation">, args: unknown) => {
      const name = getFunctionName(reference);
      log.push([name, args]);
      return answer(name, args);
    },
  };
  const createClient = () => client;
  const within = (part: ReactNode) => (
    <SignedIn backend={backend}>
      <WithRouter router={router}>
        <ToastProvider>
          <TooltipProvider>
            <VoiceProvider sessionKey="nora" createClient={createClient}>
              {part}
            </VoiceProvider>
          </TooltipProvider>
        </ToastProvider>
      </WithRouter>
    </SignedIn>
  );
  const { router } = openRouter("/calls");
  const screen = await render(within(children));
  return {
    log,
    become: (change: Partial<VoiceSnapshot>) => {
      snapshot = { ...snapshot, ...change };
      for (const listener of listeners) listener();
    },
    showNext: (next: ReactNode) => screen.rerender(within(next)),
  };
}
