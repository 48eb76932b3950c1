import { localFormat } from "@velto/utils/local-format";
import { ChevronLeft } from "@velto/ui/components/icons/16px/chevron-left";
import { ChevronRight } from "@velto/ui/components/icons/16px/chevron-right";
import { ChevronUpDown } from "@velto/ui/components/icons/16px/chevron-up-down";
import { cn } from "@velto/ui/lib/parts/cn";
import { type ChevronProps, type ClassNames, DayPicker, type DayPickerProps } from "react-day-picker";

const BUTTON =
  "relative flex size-(--cell-size) cursor-default items-center justify-center rounded-lg text-sm outline-none select-none hover:bg-accent focus-visible:z-10 focus-visible:ring-3 focus-visible:ring-ring/50 disabled:pointer-events-none disabled:opacity-64";

const NAVIGATION = cn(
  BUTTON,
  "aria-disabled:pointer-events-none aria-disabled:opacity-64 rtl:[&_svg]:rotate-180 [&_svg]:size-4",
);

/** The cell of a day has its attributes, the button inside it the styles. */
const DAY_BUTTON = cn(
  BUTTON,
  "in-[[data-selected]:not(.range-middle)]:bg-primary! in-[[data-selected]:not(.range-middle)]:text-primary-foreground!",
  "in-data-disabled:text-muted-foreground in-data-disabled:line-through in-data-outside:text-muted-foreground",
  "in-[.range-middle]:rounded-none in-[.range-middle]:bg-accent in-[.range-start:not(.range-end)]:rounded-e-none in-[.range-end:not(.range-start)]:rounded-s-none",
);

const TODAY = cn(
  "*:after:absolute *:after:bottom-1 *:after:left-1/2 *:after:size-[3px] *:after:-translate-x-1/2 *:after:rounded-full *:after:bg-primary",
  "data-selected:*:after:bg-background [&.range-middle]:*:after:bg-primary! data-disabled:*:after:bg-foreground/30",
);

const CLASSES: Partial<ClassNames> = {
  months: "relative flex flex-col gap-2 sm:flex-row",
  month: "w-full",
  month_caption: "relative mx-(--cell-size) mb-1 flex h-(--cell-size) items-center justify-center px-1",
  caption_label: "flex h-full items-center gap-1.5 text-sm font-medium [&_svg]:size-4 [&_svg]:opacity-80",
  nav: "absolute inset-x-0 top-0 z-10 flex justify-between pointer-events-none *:pointer-events-auto",
  button_previous: NAVIGATION,
  button_next: NAVIGATION,
  dropdowns: "flex h-(--cell-size) items-center justify-center gap-1.5 text-sm font-medium",
  dropdown_root:
    "relative flex h-8 items-center rounded-lg border border-field px-2 shadow-xs has-focus-visible:border-ring has-focus-visible:ring-1 has-focus-visible:ring-ring",
  dropdown: "absolute inset-0 size-full cursor-default bg-popover opacity-0",
  weekday: "size-(--cell-size) p-0 text-xs font-medium text-muted-foreground",
  week_number: "size-(--cell-size) p-0 text-xs font-medium text-muted-foreground",
  day: "size-(--cell-size) p-0 text-sm",
  day_button: DAY_BUTTON,
  outside: "text-muted-foreground data-selected:*:bg-accent/50",
  today: TODAY,
  range_start: "range-start",
  range_middle: "range-middle",
  range_end: "range-end",
  hidden: "invisible",
};

function Chevron({ className, orientation }: ChevronProps) {
  const Icon = orientation === "left" ? ChevronLeft : orientation === "right" ? ChevronRight : ChevronUpDown;
  return <Icon className={cn("size-4", className)} aria-hidden="true" />;
}

/** Adds the caller's classes after the calendar's own. */
function mergeClasses(own: Partial<ClassNames>, given: Partial<ClassNames> = {}): Partial<ClassNames> {
  return Object.fromEntries(
    Object.entries(own).map(([part, classes]) => [part, cn(classes, given[part as keyof ClassNames])]),
  );
}

const MONTH_NAMES = localFormat({ month: "short" });

export type CalendarProps = DayPickerProps;

/** A month in which a day can be chosen. */
export function Calendar({
  className,
  classNames,
  showOutsideDays = true,
  components,
  mode = "single",
  ...props
}: CalendarProps) {
  const settings = {
    "data-slot": "calendar",
    className: cn("w-fit [--cell-size:2.25rem]", className),
    classNames: mergeClasses(CLASSES, classNames),
    components: { Chevron, ...components },
    formatters: { formatMonthDropdown: (month: Date) => MONTH_NAMES.format(month) },
    mode,
    showOutsideDays,
    ...props,
  };
  return <DayPicker {...(settings as DayPickerProps)} />;
}
