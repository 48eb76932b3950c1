import { ACTIVE_NOTIFICATION_KINDS, notificationKindDefinitions } from "@velto/notifications/notifications";
import { Skeleton as Block } from "@velto/ui/components/block-skeleton";
import { Separator } from "@velto/ui/components/separator";
import { Fragment } from "react";
import { SettingsCard, SettingsCardPanel } from "@/components/settings/settings-card";
import { preloadable } from "@/lib/data/preloadable";

const TABS = ["In-App", "Email", "Web Push", "SMS"];

/** Shows the page's texts already, so that only the switches change when they arrive. */
export const NotificationsContentSkeleton = preloadable(function NotificationsContentSkeleton() {
  return (
    <>
      <output className="sr-only">Loading notification settings…</output>
      <div aria-busy aria-hidden="true" className="flex flex-col">
        <SettingsCard>
          <SettingsCardPanel>
            <div className="mb-2 flex gap-1 rounded-full bg-muted p-0.5">
              {TABS.map((tab) => (
                <Block key={tab} className="flex h-7 flex-1 items-center justify-center rounded-full">
                  <span className="invisible text-sm">{tab}</span>
                </Block>
              ))}
            </div>
            {ACTIVE_NOTIFICATION_KINDS.map((kind, index) => (
              <Fragment key={kind}>
                {index > 0 && <Separator />}
                <div className="flex items-center justify-between gap-6 py-3">
                  <div className="flex flex-col gap-1">
                    <span className="text-sm/4 font-medium">{notificationKindDefinitions[kind].label}</span>
                    <span className="text-xs text-muted-foreground">
                      {notificationKindDefinitions[kind].description}
                    </span>
                  </div>
                  <Block className="h-5 w-8 shrink-0 rounded-full" />
                </div>
              </Fragment>
            ))}
          </SettingsCardPanel>
        </SettingsCard>
      </div>
    </>
  );
});
