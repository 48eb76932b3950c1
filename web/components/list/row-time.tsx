import { Timestamp } from "@velto/ui/components/timestamp";

/** The time, at the end of a row's title, so that the text below has the row's full width. */
export const RowTime = ({ date }: { date: number }) => (
  <Timestamp date={date} className="ms-auto shrink-0 text-xs font-normal whitespace-nowrap text-muted-foreground" />
);
