import { EdgeGlow } from "@velto/ui/components/edge-glow";
import { Tooltip, TooltipContent, TooltipTrigger } from "@velto/ui/components/tooltip";
import type { LiveValue } from "@velto/ui/hooks/use-orb-level";
import type { OrbState } from "@velto/ui/lib/pictures/orb-energy";
import { CallerAvatar } from "../caller-avatar";

interface CallOrbProps {
  name: string;
  /** The person whose colour is behind the initials. */
  contactId: string;
  state: OrbState;
  status: string;
  /** The other party's loudness; without it the ring has an animation of its own. */
  level?: LiveValue | undefined;
  /** Where the status shows: the call's panel opens above the bar. */
  tipSide?: "top" | "left";
}

/** The initials of a person on the telephone, in a ring that shows the state of the call. */
export function CallOrb({ name, contactId, state, status, level, tipSide }: CallOrbProps) {
  return (
    <Tooltip>
      <TooltipTrigger
        delay={150}
        render={<span role="img" aria-label={status} className="relative grid size-6 shrink-0 place-items-center" />}
      >
        <EdgeGlow state={state} label={status} level={level} />
        <span className="absolute inset-0.5 flex">
          <CallerAvatar id={contactId} name={name} />
        </span>
      </TooltipTrigger>
      <TooltipContent side={tipSide}>{status}</TooltipContent>
    </Tooltip>
  );
}
