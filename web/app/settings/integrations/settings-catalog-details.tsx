import { Button } from "@velto/ui/components/button";
import type { ReactNode } from "react";
import {
  SettingsCard,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardRowTitle,
} from "@/components/settings/settings-card";
import type { IntegrationDefinition } from "./definitions";
import { IntegrationHeading } from "./integration-frame";

interface SettingsCatalogDetailsProps {
  entry: IntegrationDefinition;
  onAction: () => void;
  actionLabel?: string;
  sectionTitle?: string;
  /** The action is running. */
  pending?: boolean;
  /** The member has no right to it. */
  disabled?: boolean;
  /** Shown before the action. */
  beside?: ReactNode;
  children?: ReactNode;
}

/** A service with its single action. */
export function SettingsCatalogDetails({
  entry,
  onAction,
  actionLabel = "Configure",
  sectionTitle = "Connection",
  pending = false,
  disabled = false,
  beside,
  children,
}: SettingsCatalogDetailsProps) {
  return (
    <>
      <IntegrationHeading integration={entry} />
      <SettingsCard>
        <SettingsCardPanel>
          <SettingsCardList>
            <SettingsCardRow>
              <SettingsCardRowTitle>{sectionTitle}</SettingsCardRowTitle>
              <div className="flex gap-2">
                {beside}
                <Button variant="outline" loading={pending} disabled={disabled} onClick={onAction}>
                  {actionLabel}
                </Button>
              </div>
            </SettingsCardRow>
          </SettingsCardList>
        </SettingsCardPanel>
      </SettingsCard>
      {children}
    </>
  );
}
