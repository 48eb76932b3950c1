import type { ReactNode } from "react";

interface RunItemProps {
  title: ReactNode;
  details: ReactNode;
  /** A second line. */
  note?: ReactNode;
  /** State and actions, at the end of the row. */
  children: ReactNode;
}

export const RunItem = ({ title, details, note, children }: RunItemProps) => (
  <li className="flex flex-col gap-1 py-2.5">
    <div className="flex items-center gap-2">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{title}</p>
        <p className="text-xs text-muted-foreground">{details}</p>
      </div>
      {children}
    </div>
    {note}
  </li>
);
