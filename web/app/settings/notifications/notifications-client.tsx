import { api } from "@velto/backend/convex/_generated/api";
import {
  ACTIVE_NOTIFICATION_KINDS,
  NOTIFICATION_CHANNELS,
  type NotificationChannel,
  type NotificationKind,
  notificationKindDefinitions,
} from "@velto/notifications/notifications";
import { Switch } from "@velto/ui/components/switch";
import { Tabs, TabsList, TabsPanel, TabsTab } from "@velto/ui/components/tabs";
import {
  SettingsCard,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardRowDescription,
} from "@/components/settings/settings-card";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { useWebPushNotifications } from "@/lib/push/use-web-push-notifications";

const TABS: Record<NotificationChannel, string> = { inApp: "In-App", email: "Email", webPush: "Web Push", sms: "SMS" };

export function SettingsNotificationsPageClient() {
  const settings = useFastQuery(api.notificationSettings.get);
  const webPush = useWebPushNotifications(useFastQuery(api.webPushSubscriptions.getVapidPublicKey));
  const update = useUpdateNotificationSetting();

  const change = async (channel: NotificationChannel, kind: NotificationKind, enabled: boolean) => {
    if (channel === "webPush" && enabled && !(await webPush.ensureEnabled())) return;
    await update({ channel, enabled, kind });
  };
  const isDisabled = (channel: NotificationChannel, kind: NotificationKind) =>
    channel === "sms" ||
    (channel === "inApp" && kind === "smsHandoff") ||
    (channel === "webPush" && webPush.isDisabled);

  return (
    <SettingsCard>
      <SettingsCardPanel>
        <Tabs defaultValue="inApp">
          <TabsList className="w-full">
            {NOTIFICATION_CHANNELS.map((channel) => (
              <TabsTab key={channel} value={channel}>
                {TABS[channel]}
              </TabsTab>
            ))}
          </TabsList>
          {NOTIFICATION_CHANNELS.map((channel) => (
            <TabsPanel key={channel} value={channel} className="-mx-3.5 -mb-3.5">
              {channel === "webPush" && (
                <p aria-live="polite" className="px-3.5 pt-1.5 pb-1 text-xs text-muted-foreground">
                  {webPush.description}
                </p>
              )}
              <div>
                {ACTIVE_NOTIFICATION_KINDS.map((kind) => (
                  <SettingRow
                    key={kind}
                    id={`${channel}-${kind}`}
                    kind={kind}
                    checked={settings?.[channel][kind] === true}
                    disabled={isDisabled(channel, kind)}
                    onChange={(enabled) => void change(channel, kind, enabled)}
                  />
                ))}
              </div>
            </TabsPanel>
          ))}
        </Tabs>
      </SettingsCardPanel>
    </SettingsCard>
  );
}

interface SettingRowProps {
  id: string;
  kind: NotificationKind;
  checked: boolean;
  disabled: boolean;
  onChange: (enabled: boolean) => void;
}

function SettingRow({ id, kind, checked, disabled, onChange }: SettingRowProps) {
  const { label, description } = notificationKindDefinitions[kind];
  return (
    <SettingsCardRow>
      <label htmlFor={id} className="min-w-0 flex-1 select-none">
        <span className="block text-sm font-medium">{label}</span>
        <SettingsCardRowDescription>{description}</SettingsCardRowDescription>
      </label>
      <Switch id={id} checked={checked} disabled={disabled} onCheckedChange={onChange} />
    </SettingsCardRow>
  );
}

const useUpdateNotificationSetting = () =>
  useSave(api.notificationSettings.update, {
    title: "Couldn't Save Notification Setting",
    advice: "Try changing the setting again.",
    show: (store, { channel, enabled, kind }) => {
      const settings = store.getQuery(api.notificationSettings.get, {});
      if (!settings) return;
      store.setQuery(
        api.notificationSettings.get,
        {},
        { ...settings, [channel]: { ...settings[channel], [kind]: enabled } },
      );
    },
  });
