import type { Editor } from "@tiptap/core";
import { badgeVariants } from "@velto/ui/components/badge";
import { Popover } from "@velto/ui/components/popover";
import { cn } from "@velto/ui/lib/parts/cn";
import type { ReactNode } from "react";
import { useTemplatePopover } from "./template-popover";

interface TemplateBadgeProps {
  editor: Editor;
  getPos: () => number | undefined;
  color: "blue" | "purple";
  /** For screen readers. */
  name: string;
  /** The panel's title. */
  title: string;
  badge: ReactNode;
  children: ReactNode;
  className?: string;
}

/** A badge in a text, with the panel in which it is edited. */
export function TemplateBadge({ editor, getPos, color, name, title, badge, children, className }: TemplateBadgeProps) {
  const { open, onOpenChange } = useTemplatePopover(editor, getPos);
  return (
    // Events in the panel must not reach the editor around the badge.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions
    <span onClick={(event) => event.stopPropagation()}>
      <Popover.Root open={open} onOpenChange={onOpenChange}>
        <Popover.Trigger
          aria-label={name}
          data-interactive=""
          className={cn(
            badgeVariants({ color }),
            "max-w-64 cursor-default gap-1 px-1 py-px align-baseline text-[0.92em] leading-[1.4] outline-none focus-visible:ring-2 focus-visible:ring-ring",
          )}
        >
          {badge}
        </Popover.Trigger>
        <Popover.Portal>
          <Popover.Positioner collisionPadding={12} align="start">
            <Popover.Popup
              aria-label={title}
              data-generation-popup=""
              className={cn("flex w-72 flex-col gap-4 p-4", className)}
              // Keys typed in the panel must not reach the editor around the badge.
              onKeyDown={(event) => event.stopPropagation()}
            >
              {children}
            </Popover.Popup>
          </Popover.Positioner>
        </Popover.Portal>
      </Popover.Root>
    </span>
  );
}

export const BadgeField = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className="flex flex-col items-start gap-2">
    <span className="font-medium">{title}</span>
    {children}
  </div>
);
