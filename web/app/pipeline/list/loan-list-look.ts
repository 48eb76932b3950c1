/** The tracks on which the cells of all wide rows lie, in the order of the columns. Rows end 4 px short of both edges. */
export const LOAN_GRID =
  "grid grid-cols-[2rem_2rem_minmax(0,5rem)_1.5rem_minmax(12rem,1fr)_minmax(0,10rem)_minmax(0,9rem)_minmax(0,5.5rem)_minmax(0,4rem)_minmax(0,4rem)_2.5rem] items-center gap-x-2 px-2";

/** Heading of a group of loans. */
export const LOAN_GROUP_HEADER = "flex h-9.5 w-full items-center gap-2 border-b bg-background px-5 text-sm";

/** The row of filter chips: a bar like the one above it, not a box around the chips. */
export const LOAN_FILTER_BAR = "shrink-0 rounded-none border-0 border-b bg-transparent px-3";
