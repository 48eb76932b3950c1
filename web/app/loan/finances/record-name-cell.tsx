import { Loader } from "@velto/ui/components/loader";
import type { ReactNode } from "react";

interface RecordNameCellProps {
  name: ReactNode;
  /** Number of the account, which becomes readable under the pointer. */
  accountId?: string;
  badge?: ReactNode;
  isPending?: boolean;
  children: ReactNode;
}

/** First cell of a row: whose record it is, and below it what it is. */
export function RecordNameCell({ name, accountId, badge, isPending, children }: RecordNameCellProps) {
  return (
    <div className="flex min-w-0 flex-col text-sm/5">
      <span className="flex min-w-0 items-center gap-1.5">
        {/* An account number that doesn't fit wraps out of sight: a part of it tells nothing. */}
        <span className="flex h-5 min-w-0 flex-wrap items-baseline gap-x-1.5 overflow-hidden">
          <span className="max-w-full truncate font-medium">{name}</span>
          {accountId && (
            <span className="max-w-full truncate font-mono text-xs text-muted-foreground group-hover/row:text-foreground">
              {accountId}
            </span>
          )}
        </span>
        {badge}
      </span>
      {isPending ? (
        <span className="flex items-center gap-1.5 text-muted-foreground">
          <Loader aria-hidden="true" className="size-3.5" />
          Saving
        </span>
      ) : (
        <span className="truncate text-muted-foreground">{children}</span>
      )}
    </div>
  );
}
