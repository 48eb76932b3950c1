import type { Entry, Screen } from "@/lib/navigation/routes";

const screensOf = ({ component, layouts }: Entry): Screen[] => [
  component,
  ...layouts.flatMap((level) => [level.component, level.loading].filter((part) => part !== undefined)),
];

/** Loads the code that the entries still need; returns nothing when all of it is there. */
export function loadEntries(entries: readonly Entry[]): Promise<unknown> | undefined {
  const missing = entries.flatMap(screensOf).filter((part) => !part.loaded);
  return missing.length > 0 ? Promise.all(missing.map((part) => part.load())) : undefined;
}
