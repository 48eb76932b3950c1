import type { ReactNode } from "react";
import {
  SettingsCardRow,
  SettingsCardRowActions,
  SettingsCardRowContent,
  SettingsCardRowTitle,
} from "@/components/settings/settings-card";

interface LabelledRowProps {
  title: ReactNode;
  /** For long lists that are only read. */
  isDense?: boolean;
  children: ReactNode;
}

/** A name on the left, its control on the right. */
export function LabelledRow({ title, isDense = false, children }: LabelledRowProps) {
  return (
    <SettingsCardRow className={isDense ? "min-h-10 py-1" : undefined}>
      <SettingsCardRowContent>
        <SettingsCardRowTitle className="py-1">{title}</SettingsCardRowTitle>
        <SettingsCardRowActions>{children}</SettingsCardRowActions>
      </SettingsCardRowContent>
    </SettingsCardRow>
  );
}
