import "@velto/ui/styles.css";
import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { type Entry, Gallery } from "./gallery";
import type { GallerySection } from "./section";

const loaders = import.meta.glob<{ section: GallerySection }>("./sections/*.tsx");

/** A section that fails to load is left out, so that one unfinished file doesn't break the gallery for everybody. */
async function loadSections(only: string | null): Promise<Entry[]> {
  const loaded = await Promise.all(
    Object.entries(loaders).map(async ([path, load]) => {
      const name = path.slice("./sections/".length, -".tsx".length);
      if (only !== null && name !== only) return [];
      try {
        return [{ name, section: (await load()).section }];
      } catch (error) {
        console.error(`Section "${name}" failed to load`, error);
        return [];
      }
    }),
  );
  return loaded
    .flat()
    .toSorted((a, b) => a.section.group.localeCompare(b.section.group) || a.name.localeCompare(b.name));
}

const query = new URLSearchParams(location.search);
const only = query.get("section");
const root = document.getElementById("root");
if (root) {
  const entries = await loadSections(only);
  createRoot(root).render(
    <StrictMode>
      <Gallery entries={entries} alone={only !== null} initialTheme={query.get("theme") ?? "light"} />
    </StrictMode>,
  );
}
