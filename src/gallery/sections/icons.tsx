/*
 * Lists every icon component found in two source folders, grouped by set. The lists are built once
 * when the module loads, and rendering only walks them.
 */
import type { Icon } from "@velto/ui/components/icons/create-icon";
import type { GallerySection } from "../section";

/**
 * Eager loading yields the modules themselves instead of loader functions, so their exports can be
 * read at once. Vite resolves the pattern at build time, so it has to stay a literal.
 */
const modules = import.meta.glob<Record<string, Icon>>("../../../packages/ui/src/components/icons/*/*.tsx", {
  eager: true,
});

/**
 * The slashes around the set name match a whole folder. Each export of a module becomes an entry,
 * so icon files must export nothing but icons, with names unique within a set.
 */
const sets = ["16px", "20px"].map((set) => ({
  set,
  icons: Object.entries(modules)
    .filter(([path]) => path.includes(`/${set}/`))
    .flatMap(([, module]) => Object.entries(module)),
}));

/**
 * Draws the same icon at 16, 20 and 32 pixels; the important modifier lets these sizes win over
 * the icon's own.
 */
function Glyph({ name, Drawing }: { name: string; Drawing: Icon }) {
  return (
    <figure className="flex flex-col items-center gap-2 rounded-lg py-3 hover:bg-accent">
      <div className="flex h-8 items-center gap-3">
        <Drawing aria-hidden className="size-4!" />
        <Drawing aria-hidden className="size-5!" />
        <Drawing aria-hidden className="size-8!" />
      </div>
      <figcaption className="w-full truncate px-1 text-center text-xs text-muted-foreground" title={name}>
        {name}
      </figcaption>
    </figure>
  );
}

function Icons() {
  return (
    <div className="flex flex-col gap-8">
      {sets.map(({ set, icons }) => (
        <section key={set}>
          <h2 className="mb-2 font-medium">
            {set} set, {icons.length} glyphs at 16, 20 and 32 pixels
          </h2>
          <div className="grid grid-cols-[repeat(auto-fill,minmax(10.5rem,1fr))] gap-1">
            {icons.map(([name, Drawing]) => (
              <Glyph key={name} name={name} Drawing={Drawing} />
            ))}
          </div>
        </section>
      ))}
    </div>
  );
}

export const section: GallerySection = { title: "Icons", group: "Icons and Figures", Component: Icons };
