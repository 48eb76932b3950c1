import { Orb } from "@velto/ui/components/orb";
import { ORB_TASKS, type OrbVariant } from "@velto/ui/lib/pictures/orb-geometry";
import type { GallerySection } from "../section";

const VARIANTS = Object.keys(ORB_TASKS) as OrbVariant[];

function Orbs() {
  return (
    <div className="flex flex-col gap-8">
      <div className="grid w-fit grid-cols-5 gap-6">
        {VARIANTS.map((variant) => (
          <div key={variant} className="flex w-28 flex-col items-center gap-2 text-xs text-muted-foreground">
            <Orb variant={variant} size={56} />
            <span>
              {variant} · {ORB_TASKS[variant]}
            </span>
          </div>
        ))}
      </div>
      <div className="flex items-center gap-4">
        <Orb />
        <Orb variant="C2" size={16} />
        <Orb variant="B3" pill label="Loading your workspace…" />
        <Orb variant="S3" pill />
      </div>
    </div>
  );
}

export const section: GallerySection = { title: "Orb", group: "Feedback", Component: Orbs };
