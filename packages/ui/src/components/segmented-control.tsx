import { cva } from "class-variance-authority";

/** The row around the segments. */
export const segmentedControlRootClassName = "isolate inline-flex w-fit items-center gap-0.5 rounded-lg bg-muted p-0.5";

export const segmentedControlItemSizeClassNames = {
  default: "h-7.5 px-[9px]",
  lg: "h-8.5 px-[11px]",
  sm: "h-6.5 px-[7px]",
};

/** One segment; `state` says by which mark the chosen one is known. */
export const segmentedControlItemVariants = cva(
  [
    "relative inline-flex flex-1 cursor-pointer items-center justify-center gap-1.5 rounded-md text-sm font-medium whitespace-nowrap text-foreground/72 select-none hover:text-foreground/84 hover:data-checked:text-foreground",
    "focus-visible:outline-2 focus-visible:outline-ring disabled:pointer-events-none disabled:opacity-64 data-disabled:pointer-events-none data-disabled:opacity-64",
    "[&_svg]:pointer-events-none [&_svg]:-mx-0.5 [&_svg]:shrink-0 [&_svg:not([class*='opacity-'])]:opacity-80 [&_svg:not([class*='size-'])]:size-4",
  ],
  {
    variants: {
      size: segmentedControlItemSizeClassNames,
      state: {
        checked: "data-checked:bg-white data-checked:text-foreground data-checked:shadow-sm dark:data-checked:bg-input",
        current:
          "aria-[current=page]:bg-white aria-[current=page]:text-foreground aria-[current=page]:shadow-sm dark:aria-[current=page]:bg-input",
        pressed: "data-pressed:bg-white data-pressed:text-foreground data-pressed:shadow-sm dark:data-pressed:bg-input",
      },
    },
    defaultVariants: { size: "default" },
  },
);
