import { AppScrollable } from "@velto/ui/components/app-scrollable";
import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyMedia, EmptyTitle } from "@velto/ui/components/empty";
import { InboxEmpty20 } from "@velto/ui/components/icons/20px/inbox-empty";
import type { ReactNode } from "react";
import { SettingsShellAction } from "@/components/settings/settings-shell";

interface FinancesPageProps {
  /** "Assets". */
  title: string;
  /** "asset", as in "Add asset". */
  noun?: string;
  /** Without it nothing is added here. */
  onAdd?: () => void;
  canAdd?: boolean;
  children: ReactNode;
}

/** A table of the loan file under its heading. */
export function FinancesPage({ title, noun, onAdd, canAdd = true, children }: FinancesPageProps) {
  return (
    <AppScrollable className="pb-10">
      <div className="flex items-center gap-2 px-5 pt-5 pb-2">
        <h1 className="text-lg font-semibold">{title}</h1>
        {onAdd && <SettingsShellAction aria-label={`Add ${noun}`} disabled={!canAdd} onClick={onAdd} />}
      </div>
      {/* Cells begin where the heading does. */}
      <div className="px-2">{children}</div>
    </AppScrollable>
  );
}

interface NoRecordsProps {
  title: string;
  description: string;
  /** "Add Asset". */
  action: string;
  onAdd: () => void;
  canAdd?: boolean;
}

export function NoRecords({ title, description, action, onAdd, canAdd = true }: NoRecordsProps) {
  return (
    <Empty>
      <EmptyHeader>
        <EmptyMedia variant="icon">
          <InboxEmpty20 aria-hidden="true" />
        </EmptyMedia>
        <EmptyTitle>{title}</EmptyTitle>
        <EmptyDescription>{description}</EmptyDescription>
      </EmptyHeader>
      <EmptyContent>
        <Button disabled={!canAdd} onClick={onAdd}>
          {action}
        </Button>
      </EmptyContent>
    </Empty>
  );
}
