import { useLayoutEffect, useState } from "react";
import { ErrorBoundary } from "react-error-boundary";
import type { GallerySection } from "./section";

export type Entry = { name: string; section: GallerySection };

function useTheme(initial: string) {
  const [theme, setTheme] = useState(initial);
  useLayoutEffect(() => {
    document.documentElement.className = theme;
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

export function Gallery({ entries, alone, initialTheme }: { entries: Entry[]; alone: boolean; initialTheme: string }) {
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
