import { type RegisterableHotkey, useFormatForDisplay } from "@tanstack/react-hotkeys";
import { Button } from "@velto/ui/components/button";
import type { Icon } from "@velto/ui/components/icons/create-icon";
import { Kbd, KbdGroup } from "@velto/ui/components/kbd";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { ToolbarButton } from "@velto/ui/components/toolbar";
import type { LucideIcon } from "lucide-react";
import type { ReactElement } from "react";

export interface BubbleMenuButtonProps {
  icon: Icon | LucideIcon;
  /** The tip, and the button's name. */
  text: string;
  shortcut?: Extract<RegisterableHotkey, string>;
  pressed?: boolean;
  disabled?: boolean;
  onClick?: () => void;
  /** Drawn in place of the button's own element, as a popup's trigger. */
  render?: ReactElement;
}

export function BubbleMenuButton({
  icon: Glyph,
  text,
  shortcut,
  pressed = false,
  disabled = false,
  onClick,
  render,
}: BubbleMenuButtonProps) {
  const formatForDisplay = useFormatForDisplay();
  return (
    <Tip>
      <TipTrigger
        render={
          <ToolbarButton
            aria-label={text}
            aria-pressed={render ? undefined : pressed}
            data-pressed={pressed ? "" : undefined}
            disabled={disabled}
            onClick={onClick}
            // A press would take the focus, and the selection with it.
            onMouseDown={render ? undefined : (event) => event.preventDefault()}
            render={<Button variant="ghost" size="icon-sm" render={render} />}
          />
        }
      >
        <Glyph data-slot="icon" />
      </TipTrigger>
      <TipPopup>
        {text}
        {shortcut && (
          <KbdGroup className="ms-1.5">
            {formatForDisplay(shortcut, { parts: true }).map((key) => (
              <Kbd key={key}>{key}</Kbd>
            ))}
          </KbdGroup>
        )}
      </TipPopup>
    </Tip>
  );
}
