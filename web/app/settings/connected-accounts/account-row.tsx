import type { ReactNode } from "react";
import {
  SettingsCardRow,
  SettingsCardRowContent,
  SettingsCardRowDescription,
  SettingsCardRowTitle,
} from "@/components/settings/settings-card";

interface AccountRowProps {
  logo: ReactNode;
  title: string;
  description: ReactNode;
  /** What can be done with the account. */
  children: ReactNode;
}

export const AccountRow = ({ logo, title, description, children }: AccountRowProps) => (
  <SettingsCardRow className="gap-3">
    <div className="size-9 shrink-0 overflow-hidden rounded-lg border bg-background">{logo}</div>
    <SettingsCardRowContent>
      <SettingsCardRowTitle>{title}</SettingsCardRowTitle>
      <SettingsCardRowDescription className="truncate">{description}</SettingsCardRowDescription>
    </SettingsCardRowContent>
    <div className="flex items-center gap-2">{children}</div>
  </SettingsCardRow>
);
