import { api } from "@velto/backend/convex/_generated/api";
import { Skeleton } from "@velto/ui/components/block-skeleton";
import { cn } from "@velto/ui/lib/parts/cn";
import { Suspense } from "react";
import {
  SettingsCard,
  SettingsCardDescription,
  SettingsCardHeader,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardTitle,
} from "@/components/settings/settings-card";
import { SettingsShell, SettingsShellHeader, SettingsShellTitle } from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { InboundVoicemail } from "./inbound-voicemail";
import { OutboundVoicemails } from "./outbound-voicemails";

const LoadingBlock = ({ label, className }: { label: string; className?: string }) => (
  <output aria-label={label} className={cn("flex", className)}>
    <Skeleton className="h-40 w-full rounded-xl" />
  </output>
);

export const VoicemailPage = preloadable(function VoicemailPage() {
  return (
    <SettingsShell>
      <SettingsShellHeader>
        <SettingsShellTitle>Voicemail</SettingsShellTitle>
      </SettingsShellHeader>
      <PreloadBoundary preloads={[queryPreload(api.voice.listOutboundVoicemails, {})]}>
        <SettingsCard>
          <SettingsCardHeader>
            <SettingsCardTitle>Inbound</SettingsCardTitle>
            <SettingsCardDescription>
              This recording will be played when someone calls your number and you don't answer.
            </SettingsCardDescription>
          </SettingsCardHeader>
          <SettingsCardPanel>
            <SettingsCardList>
              <Suspense fallback={<LoadingBlock label="Loading Inbound Voicemail" className="p-3.5" />}>
                <InboundVoicemail />
              </Suspense>
            </SettingsCardList>
          </SettingsCardPanel>
        </SettingsCard>
        <Suspense fallback={<LoadingBlock label="Loading Outbound Voicemails" />}>
          <OutboundVoicemails />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});
