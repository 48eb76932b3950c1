import { cn } from "../lib/parts/cn";

const COLORS = {
  READY: "bg-app-green",
  ERROR: "bg-app-red",
  INFO: "bg-app-blue",
  PENDING: "bg-muted-foreground/50",
  WARNING: "bg-app-yellow",
};

/** How something stands, at a glance. A text beside it says the same. */
export const StatusDot = ({ status }: { status: keyof typeof COLORS }) => (
  <span
    aria-hidden="true"
    data-slot="status-dot"
    className={cn("inline-block size-2.5 shrink-0 rounded-full", COLORS[status])}
  />
);
