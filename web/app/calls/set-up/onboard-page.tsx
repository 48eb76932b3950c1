import { api } from "@velto/backend/convex/_generated/api";
import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { Refusal } from "@velto/ui/components/refusal";
import { useMutation } from "convex/react";
import { Suspense } from "react";
import { DeskPhone } from "@/components/figures/desk-phone";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { useFastQuery } from "@/lib/data/queries";
import { useRights } from "@/lib/rights/use-rights";
import { PhoneOnboardWorkflow } from "./onboard-workflow";
import { ASK_ADMIN } from "./request-item";
import { useOneAction } from "./use-onboarding";

export const OnboardPhoneSystemPage = preloadable(function OnboardPhoneSystemPage() {
  return (
    <AppScrollable>
      <PreloadBoundary preloads={[queryPreload(api.telephonyConfigs.get, {})]}>
        <Suspense>
          <OnboardPhoneSystemPageClient />
        </Suspense>
      </PreloadBoundary>
    </AppScrollable>
  );
});

function OnboardPhoneSystemPageClient() {
  const config = useFastQuery(api.telephonyConfigs.get, {});
  const { mayAdminister } = useRights();
  const kickoff = useMutation(api.onboardTelephony.kickoff);
  const { pending, failure, run } = useOneAction();
  if (config?.workflowId) {
    return (
      <PhoneOnboardWorkflow key={config.workflowId} workflowId={config.workflowId} telephonyConfigId={config._id} />
    );
  }
  const start = () =>
    run(() => kickoff(config ? { telephonyConfigId: config._id } : {}), "Could not start setup. Please try again.");
  return (
    <Empty>
      <EmptyHeader>
        <EmptyMedia>
          <DeskPhone aria-hidden="true" className="w-60 max-w-full" />
        </EmptyMedia>
        <EmptyTitle>Set Up Your Phone System</EmptyTitle>
        <EmptyDescription>Register your business for calling and texting.</EmptyDescription>
      </EmptyHeader>
      <EmptyContent>
        <Refusal>{failure?.sentence}</Refusal>
        {mayAdminister ? (
          <Button loading={pending} onClick={() => void start()}>
            Get Started
          </Button>
        ) : (
          <p>{ASK_ADMIN}</p>
        )}
      </EmptyContent>
    </Empty>
  );
}
