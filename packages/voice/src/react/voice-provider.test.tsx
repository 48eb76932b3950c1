import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { INTERRUPTED } from "../client/action-result";
import type { VoiceActions, VoiceClient } from "../client/voice-client";
import { initialVoiceSnapshot } from "../state/snapshot";
import { VoiceProvider } from "./voice-provider";

test("each turn of the switch, and each session, has a client of its own", async () => {
  const log: string[] = [];
  let made = 0;
  const createClient = (): VoiceClient => {
    const name = (made += 1);
    return {
      actions: new Proxy({} as VoiceActions, { get: () => async () => INTERRUPTED }),
      subscribe: () => () => undefined,
      getSnapshot: () => initialVoiceSnapshot,
      getServerSnapshot: () => initialVoiceSnapshot,
      inputLevel: { current: 0 },
      getCallOutputLevel: () => 0,
      start: () => void log.push(`start ${name}`),
      dispose: async () => void log.push(`end ${name}`),
    };
  };
  const provider = (sessionKey: string, enabled: boolean) => (
    <VoiceProvider sessionKey={sessionKey} enabled={enabled} createClient={createClient} />
  );
  const { rerender, unmount } = await render(provider("nora", false));
  await rerender(provider("nora", true));
  await rerender(provider("nora", true));
  await rerender(provider("caleb", true));
  await unmount();
  expect(log).toEqual(["end 1", "start 2", "end 2", "start 3", "end 3"]);
});
