import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { Frame, FramePanel, FrameTitle } from "@velto/ui/components/frame";
import { useIsMounted } from "@velto/ui/hooks/use-is-mounted";
import { useMutation } from "convex/react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { useRouter } from "@/lib/navigation/router-context";
import { loanPath } from "../loan-path";

/** Makes the first scenario of a loan that has none, and goes on to it. */
export function ProvisionalCreator({ loanKey }: { loanKey: string }) {
  const router = useRouter();
  const createFirst = useMutation(api.loanScenarios.createFirst);
  const [hasFailed, setHasFailed] = useState(false);
  const isShown = useIsMounted();
  const create = async () => {
    setHasFailed(false);
    try {
      const scenarioId = await createFirst({ loanKey });
      if (isShown.current) router.replace(loanPath(loanKey, "terms", scenarioId));
    } catch {
      setHasFailed(true);
    }
  };
  const isStarted = useRef(false);
  const start = useEffectEvent(() => {
    if (isStarted.current) return;
    isStarted.current = true;
    void create();
  });
  useEffect(() => start(), []);
  return (
    <Frame>
      <FrameTitle>Scenario 1</FrameTitle>
      <FramePanel>
        {hasFailed ? (
          <div className="flex items-center justify-between gap-4">
            <p role="alert">Couldn’t create the scenario.</p>
            <Button variant="outline" size="sm" onClick={() => void create()}>
              Try Again
            </Button>
          </div>
        ) : (
          <p role="status" className="text-muted-foreground">
            Creating scenario…
          </p>
        )}
      </FramePanel>
    </Frame>
  );
}
