import type { ReactNode } from "react";
import {
  SettingsCard,
  SettingsCardDescription,
  SettingsCardHeader,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardRow,
  SettingsCardRowActions,
  SettingsCardRowContent,
  SettingsCardRowDescription,
  SettingsCardRowTitle,
  SettingsCardTitle,
} from "@/components/settings/settings-card";
import { type AgentSwitch, APPROVAL_SWITCHES, GENERAL_SWITCHES } from "./agent-switches";

interface AgentCardsProps {
  /** The control of a row, or its placeholder while the page loads. */
  control: (entry: AgentSwitch) => ReactNode;
  /** The second panel of the last card. */
  providers: ReactNode;
}

/** The page's cards, used by the loading page, too. */
export function AgentCards({ control, providers }: AgentCardsProps) {
  const rows = (entries: readonly AgentSwitch[]) => (
    <SettingsCardPanel>
      <SettingsCardList>
        {entries.map((entry) => (
          <SwitchRow key={entry.field} title={entry.label} description={entry.description}>
            {control(entry)}
          </SwitchRow>
        ))}
      </SettingsCardList>
    </SettingsCardPanel>
  );
  return (
    <>
      <SettingsCard>
        <SettingsCardHeader>
          <SettingsCardTitle>General</SettingsCardTitle>
        </SettingsCardHeader>
        {rows(GENERAL_SWITCHES)}
      </SettingsCard>
      <SettingsCard>
        <SettingsCardHeader>
          <SettingsCardTitle>Providers &amp; Models</SettingsCardTitle>
          <SettingsCardDescription>
            Limit requests to the providers &amp; models your organization has approved.
          </SettingsCardDescription>
        </SettingsCardHeader>
        {rows(APPROVAL_SWITCHES)}
        <SettingsCardPanel>{providers}</SettingsCardPanel>
      </SettingsCard>
    </>
  );
}

interface SwitchRowProps {
  title: string;
  description: string;
  children: ReactNode;
}

function SwitchRow({ title, description, children }: SwitchRowProps) {
  return (
    <SettingsCardRow>
      <SettingsCardRowContent>
        <SettingsCardRowTitle>{title}</SettingsCardRowTitle>
        <SettingsCardRowDescription>{description}</SettingsCardRowDescription>
        <SettingsCardRowActions>{children}</SettingsCardRowActions>
      </SettingsCardRowContent>
    </SettingsCardRow>
  );
}
