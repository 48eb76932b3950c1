import { Button } from "@velto/ui/components/button";
import { type ReactNode, useEffect, useRef } from "react";
import {
  SettingsCard,
  SettingsCardAction,
  SettingsCardDescription,
  SettingsCardHeader,
  SettingsCardList,
  SettingsCardPanel,
  SettingsCardTitle,
} from "@/components/settings/settings-card";
import { useLocation } from "@/lib/navigation/router-context";
import { useRights } from "@/lib/rights/use-rights";
import { AgentFigure } from "./agent-figure";

interface AgentCardProps {
  /** The part of the address after "#" that leads to this card. */
  anchor?: string;
  name: string;
  /** Determines the figure's shape. */
  seed: string;
  description: string;
  isActivated: boolean;
  onActivate: () => void;
  /** The agent's settings, shown while it is activated. */
  children: ReactNode;
}

export function AgentCard({ anchor, name, seed, description, isActivated, onActivate, children }: AgentCardProps) {
  const { maySetAutomation } = useRights();
  const card = useRef<HTMLDivElement>(null);
  const { hash } = useLocation();
  useEffect(() => {
    if (anchor && hash === anchor) card.current?.scrollIntoView({ block: "center" });
  }, [anchor, hash]);
  return (
    <SettingsCard ref={card} id={anchor}>
      <SettingsCardHeader className={isActivated ? undefined : "pe-28"}>
        <SettingsCardTitle className="flex items-center gap-2">
          {name}
          <AgentFigure seed={seed} />
        </SettingsCardTitle>
        <SettingsCardDescription>{description}</SettingsCardDescription>
        {!isActivated && (
          <SettingsCardAction>
            <Button variant="outline" aria-label={`Activate ${name}`} disabled={!maySetAutomation} onClick={onActivate}>
              Activate
            </Button>
          </SettingsCardAction>
        )}
      </SettingsCardHeader>
      {isActivated && (
        <SettingsCardPanel>
          <SettingsCardList>{children}</SettingsCardList>
        </SettingsCardPanel>
      )}
    </SettingsCard>
  );
}
