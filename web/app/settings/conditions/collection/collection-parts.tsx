import { createSettingsPart } from "@/components/settings/settings-part";
import { preloadable } from "@/lib/data/preloadable";

const Heading = createSettingsPart("CollectionHeading", "h1", "text-lg font-semibold");

export const CollectionHeading = preloadable<{ library: boolean }>(function CollectionHeading({ library }) {
  return <Heading>{library ? "Condition Templates Library" : "Your Condition Templates"}</Heading>;
});

export const Toolbar = createSettingsPart(
  "CollectionToolbar",
  "div",
  "flex flex-wrap items-center justify-between gap-x-4 gap-y-2",
);

export const TemplateGrid = createSettingsPart(
  "TemplateGrid",
  "div",
  "grid grid-cols-[repeat(auto-fill,minmax(16rem,1fr))] gap-3",
);
