import "@velto/ui/styles.css";
import { StrictMode, useLayoutEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import { ErrorBoundary } from "react-error-boundary";
import type { GallerySection } from "./section";

const loaders = import.meta.glob<{ section: GallerySection }>("./sections/*.tsx");

type Entry = { name: string; section: GallerySection };

/** A broken file is left out, so that one person's half-finished page never closes the gallery for all. */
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

function useTheme(initial: string) {
  const [theme, setTheme] = useState(initial);
  useLayoutEffect(() => {
    document.documentElement.classList.toggle("dark", theme === "dark");
  }, [theme]);
  return [theme, setTheme] as const;
}

function SectionView({ section }: { section: GallerySection }) {
  return (
    <ErrorBoundary fallbackRender={({ error }) => <pre className="text-destructive-foreground">{String(error)}</pre>}>
      <section.Component />
    </ErrorBoundary>
  );
}

function Gallery({ entries, alone, initialTheme }: { entries: Entry[]; alone: boolean; initialTheme: string }) {
  const [theme, setTheme] = useTheme(initialTheme);
  const [current, setCurrent] = useState(entries[0]?.name);
  const shown = entries.find(({ name }) => name === current);
  if (alone) return <main className="p-6">{shown && <SectionView section={shown.section} />}</main>;

  const groups = new Set(entries.map(({ section }) => section.group));
  return (
    <div className="flex h-dvh">
      <nav className="w-56 shrink-0 overflow-y-auto border-r bg-sidebar p-3">
        <button
          type="button"
          className="mb-3 w-full rounded-lg px-2 py-1 text-left font-medium hover:bg-accent"
          onClick={() => setTheme(theme === "dark" ? "light" : "dark")}
        >
          {theme === "dark" ? "Light Theme" : "Dark Theme"}
        </button>
        {[...groups].map((group) => (
          <div key={group} className="mb-3">
            <div className="px-2 py-1 text-xs text-muted-foreground">{group}</div>
            {entries
              .filter(({ section }) => section.group === group)
              .map(({ name, section }) => (
                <button
                  key={name}
                  type="button"
                  aria-current={name === current ? "page" : undefined}
                  className="w-full rounded-lg px-2 py-1 text-left hover:bg-accent aria-[current]:bg-accent"
                  onClick={() => setCurrent(name)}
                >
                  {section.title}
                </button>
              ))}
          </div>
        ))}
      </nav>
      <main className="min-w-0 flex-1 overflow-y-auto p-6">
        {shown && <SectionView key={shown.name} section={shown.section} />}
      </main>
    </div>
  );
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
