import type { GallerySection } from "../section";

const ROLES = [
  "background foreground muted-foreground card popover dialog primary primary-foreground",
  "secondary muted accent border input border-strong destructive destructive-foreground",
  "success warning info ring shell sidebar sidebar-foreground sidebar-accent",
]
  .join(" ")
  .split(" ");
const APP = "green gray blue light-blue pink red gold orange yellow purple".split(" ");
const STEPS = ["text-xs", "text-sm", "text-base", "text-md", "text-xl", "text-lg"];
const SHADOWS = ["shadow-xs", "shadow-sm", "shadow-md", "shadow-lg"];

function Swatches({ names, prefix }: { names: string[]; prefix: string }) {
  return (
    <div className="grid grid-cols-8 gap-3">
      {names.map((name) => (
        <div key={name} className="text-xs text-muted-foreground">
          <div className="mb-1 h-10 rounded-lg border" style={{ background: `var(--${prefix}${name})` }} />
          {name}
        </div>
      ))}
    </div>
  );
}

function Style() {
  return (
    <div className="flex flex-col gap-8">
      <Swatches names={ROLES} prefix="" />
      <Swatches names={APP} prefix="color-app-" />
      <div>
        {STEPS.map((step) => (
          <p key={step} className={step}>
            {step} · Helen Kowalczyk, $412,000
          </p>
        ))}
      </div>
      <div className="flex gap-6">
        {SHADOWS.map((shadow) => (
          <div key={shadow} className={`grid size-24 place-items-center rounded-xl border bg-popover ${shadow}`}>
            {shadow}
          </div>
        ))}
      </div>
      <div className="scroll-fade h-40 w-64 overflow-y-auto rounded-xl border p-3">
        {Array.from({ length: 20 }, (_, index) => (
          <p key={index}>Loan {index + 1}</p>
        ))}
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Colours and Text", group: "Ground", Component: Style };
