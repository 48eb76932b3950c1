/*
 * Draws an EdgeGlow for each entry of ORB_STATES, in one row at size 24 and another at 96, to
 * compare them small and large. An entry added to that list appears in both rows.
 */
import { EdgeGlow } from "@velto/ui/components/edge-glow";
import { ORB_STATES } from "@velto/ui/lib/pictures/orb-energy";
import type { GallerySection } from "../section";

function VoiceRings() {
  return (
    <div className="flex flex-col gap-6">
      {[24, 96].map((size) => (
        <div key={size} className="flex flex-wrap gap-8">
          {ORB_STATES.map((state) => (
            <div key={state} className="flex flex-col items-center gap-2 text-xs text-muted-foreground">
              <EdgeGlow state={state} label={state} size={size} />
              {state}
            </div>
          ))}
        </div>
      ))}
    </div>
  );
}

export const section: GallerySection = { title: "Voice Rings", group: "Feedback", Component: VoiceRings };
