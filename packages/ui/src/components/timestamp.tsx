// Each redraw must read the clock again, which the compiler can't know.
"use no memo";
import { cloneElement, type ComponentProps, isValidElement, type ReactElement, type ReactNode, useMemo } from "react";
import { useClock } from "../hooks/use-clock";
import { useRerender } from "../hooks/use-rerender";
import { cn } from "../lib/parts/cn";
import { formatPastDate, formatVerboseDate } from "../lib/text/relative-date";

export const RENDER_INTERVAL = 30000;

type Format<Shown> = (date: Date, locale?: string) => Shown;

export type TimestampProps = Omit<ComponentProps<"time">, "children" | "title"> & {
  /** A number may count seconds or milliseconds. */
  date: Date | string | number;
  locale?: string;
  /** What to show; with `asChild` the element that shows it. */
  children?: Format<ReactNode> | ReactElement;
  /** The hint of a resting pointer. */
  title?: Format<string> | string;
  /** Milliseconds between redraws; false or null for none. */
  interval?: number | false | null;
  /** Puts text and attributes onto the one child instead of a time element. */
  asChild?: boolean;
};

function readDate(date: Date | string | number): Date {
  if (typeof date === "number") return new Date(Math.abs(date) < 1e12 ? date * 1000 : date);
  return new Date(date);
}

/** When something happened, kept true while it is shown. */
export function Timestamp({
  date,
  locale,
  children,
  title = formatVerboseDate,
  dateTime,
  interval = RENDER_INTERVAL,
  asChild = false,
  ...props
}: TimestampProps) {
  const [rerender] = useRerender();
  useClock(rerender, interval);
  const time = readDate(date).getTime();
  const moment = useMemo(() => new Date(time), [time]);
  const isReadable = !Number.isNaN(time);
  const hint = useMemo(
    () => (typeof title === "function" && isReadable ? title(moment, locale) : undefined),
    [isReadable, locale, moment, title],
  );

  const format = typeof children === "function" ? children : formatPastDate;
  const content = isReadable && format(moment, locale);
  const attributes = isReadable && {
    dateTime: dateTime ?? moment.toISOString(),
    title: typeof title === "string" ? title : hint,
  };
  if (asChild && isValidElement(children)) return cloneElement(children, { ...props, ...attributes }, content);
  return (
    <time {...props} {...attributes} className={cn("whitespace-nowrap", props.className)}>
      {content}
    </time>
  );
}
