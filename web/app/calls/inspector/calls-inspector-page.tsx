import { api } from "@velto/backend/convex/_generated/api";
import { Suspense } from "react";
import { InspectorLayout } from "@/app/frame/inspector/inspector-layout";
import { TopBar } from "@/app/frame/top-bar/top-bar";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary } from "@/lib/data/preloads";
import { useQuery } from "@/lib/data/queries";
import { Link } from "@/lib/navigation/link";
import { CallerAvatar } from "../caller-avatar";
import { callTexts } from "../history/call-texts";
import { firstCalls, useVoiceCallHistory } from "../history/use-voice-call-history";
import { Audio } from "@velto/ui/components/audio";

const NothingYet = () => <TopBar aria-hidden />;

/** The selected call beside the history. */
export const CallsInspectorPage = preloadable(function CallsInspectorPage() {
  return (
    <InspectorLayout>
      <Suspense fallback={<NothingYet />}>
        <PreloadBoundary preloads={[firstCalls]}>
          <CallsInspector />
        </PreloadBoundary>
      </Suspense>
    </InspectorLayout>
  );
});

function CallsInspector() {
  const { selectedId } = useVoiceCallHistory();
  const info = useQuery(api.voiceCalls.getCallInfo, selectedId.trim() ? { id: selectedId } : "skip");
  if (!info) return <NothingYet />;
  const { voiceCall, loanKey, personKey, recordingUrl } = info;
  const { name, description } = callTexts(voiceCall, "Unknown Caller");
  return (
    <>
      <TopBar>
        <CallerAvatar id={personKey} name={name} size="default" />
        <div className="min-w-0 flex-1">
          <h2 className="truncate text-sm/5 font-medium" title={name}>
            {name}
          </h2>
          <p className="truncate text-xs text-muted-foreground">{description}</p>
        </div>
      </TopBar>
      <div className="flex flex-col gap-4 p-5">
        {loanKey && (
          <div className="flex items-center justify-between">
            <span className="text-muted-foreground">Loan</span>
            <Link
              href={`/loans/${encodeURIComponent(loanKey)}`}
              className="font-medium underline-offset-4 hover:underline"
            >
              {loanKey}
            </Link>
          </div>
        )}
        {recordingUrl && (
          <Audio key={recordingUrl} preload="none" src={recordingUrl} aria-label="Call Recording">
            <track kind="captions" />
          </Audio>
        )}
        {voiceCall.transcription && (
          <section aria-label="Transcript" className="flex flex-col gap-1.5">
            <h3 className="font-medium">Transcript</h3>
            <p className="text-sm wrap-anywhere whitespace-pre-wrap text-muted-foreground">{voiceCall.transcription}</p>
          </section>
        )}
      </div>
    </>
  );
}
