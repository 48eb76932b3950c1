import type { Entry, Screen } from "@/lib/navigation/routes";

const screensOf = ({ component, layouts }: Entry): Screen[] => [
  component,
  ...layouts.flatMap((level) => [level.component, level.loading].filter((part) => part !== undefined)),
];

/** The code that is still to be fetched before the entries can be drawn; nothing when all of it is there. */
export function loadEntries(entries: readonly Entry[]): Promise<unknown> | undefined {
  const missing = entries.flatMap(screensOf).filter((part) => !part.loaded);
  return missing.length > 0 ? Promise.all(missing.map((part) => part.load())) : undefined;
}
