import { usePresence } from "../dialer/presence";
import { CallList } from "./call-list";
import { useCallOutcomes } from "./use-call-outcomes";
import { useToldSilence } from "./use-told-silence";
import { useVoiceNotices } from "./use-voice-notices";
import { useVoiceStatus } from "./use-voice-status";
import { VoiceSettingsMenu } from "./voice-settings-menu";

/** The telephone's part of the bottom bar: how voice is doing, and the calls that are under way. */
export function NewVoiceSection() {
  const status = useVoiceStatus();
  useVoiceNotices(status);
  useToldSilence();
  useCallOutcomes();
  usePresence();
  return (
    <section aria-label="Voice" className="flex min-w-0 items-center gap-1 md:max-w-[calc(100%-6.5rem)]">
      <VoiceSettingsMenu status={status} />
      <span role="status" className="sr-only">
        {status.title}
      </span>
      <div className="-ml-1 flex min-w-0 items-center gap-1 overflow-x-auto py-1 pl-2 [scrollbar-width:none]">
        <CallList />
      </div>
    </section>
  );
}
