import { api } from "@velto/backend/convex/_generated/api";
import { ChevronRight } from "@velto/ui/components/icons/16px/chevron-right";
import { LinkButton } from "@velto/ui/components/link-button";
import { Suspense } from "react";
import { SettingsFieldsSkeleton } from "@/components/settings/settings-fields";
import {
  SettingsShell,
  SettingsShellDescription,
  SettingsShellHeader,
  SettingsShellTitle,
} from "@/components/settings/settings-shell";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { Link } from "@/lib/navigation/link";
import { SettingsAiPageClient } from "./ai-client";

const Header = () => (
  <SettingsShellHeader>
    <SettingsShellTitle>AI &amp; Agents</SettingsShellTitle>
    {/* The settings' sidebar has no link to that page. */}
    <LinkButton variant="ghost" className="justify-self-end" render={<Link href="/settings/agent" />}>
      Velto Agent
      <ChevronRight aria-hidden="true" />
    </LinkButton>
    <SettingsShellDescription>Automate your sales processes and mortgage operations with AI.</SettingsShellDescription>
  </SettingsShellHeader>
);

const Cards = () => (
  <>
    <SettingsFieldsSkeleton title="Tavro" fields={["Realtime", "Post-Call"]} />
    <SettingsFieldsSkeleton title="Mirel" fields={["Property Tax", "Trigger On…"]} />
    <SettingsFieldsSkeleton title="Wenna" fields={["Sequence Replies"]} />
  </>
);

export const AiPage = preloadable(function AiPage() {
  return (
    <SettingsShell>
      <Header />
      <PreloadBoundary preloads={[queryPreload(api.automationSettings.getMine, {})]}>
        <Suspense fallback={<Cards />}>
          <SettingsAiPageClient />
        </Suspense>
      </PreloadBoundary>
    </SettingsShell>
  );
});

export const AiLoading = preloadable(function AiLoading() {
  return (
    <SettingsShell>
      <Header />
      <Cards />
    </SettingsShell>
  );
});
