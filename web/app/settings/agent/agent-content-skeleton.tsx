import { Skeleton } from "@velto/ui/components/block-skeleton";
import { CONTROL_SKELETONS, SettingsSkeleton } from "@/components/settings/settings-fields";
import { preloadable } from "@/lib/data/preloadable";
import { AgentCards } from "./agent-cards";

/** Shows the page's texts already, so that only the values change when they arrive. */
export const AgentContentSkeleton = preloadable(function AgentContentSkeleton() {
  return (
    <SettingsSkeleton status="Loading Velto Agent settings…">
      <AgentCards
        control={() => CONTROL_SKELETONS.switch}
        providers={
          <div className="flex flex-col gap-3.5">
            <Skeleton className="h-8 rounded-lg">
              <span className="invisible">Search providers &amp; models…</span>
            </Skeleton>
            <div className="flex items-center gap-3">
              <Skeleton className="size-8 rounded-[20%]" />
              <div className="flex flex-1 flex-col items-start gap-1">
                <Skeleton className="text-sm/4">
                  <span className="invisible">Configured provider</span>
                </Skeleton>
                <Skeleton className="text-xs">
                  <span className="invisible">0 configured models</span>
                </Skeleton>
              </div>
              {CONTROL_SKELETONS.switch}
            </div>
          </div>
        }
      />
    </SettingsSkeleton>
  );
});
