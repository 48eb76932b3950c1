import { ChatBar } from "@/app/agent/entry/chat-bar";
import { VoiceBar } from "@/app/calls/entry/voice-bar";
import { Show } from "@/lib/rights/show";

/** The thin bar below the workspace, for what goes on while screens change: calls and chats. */
export function BottomBar() {
  return (
    <div
      data-view-transition-layer="overlay"
      className="flex h-9 shrink-0 items-center justify-between gap-2 pr-2 text-xs"
    >
      <Show when="mayCall">
        <VoiceBar />
      </Show>
      <Show when="mayAskAgent">
        <ChatBar />
      </Show>
    </div>
  );
}
