import type { OutboundSequenceStep } from "@velto/sequences/outbound-sequences";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { MenuItem, MenuPopup, MenuPortal, MenuPositioner, MenuRoot, MenuTrigger } from "@velto/ui/components/menu";
import { cn } from "@velto/ui/lib/parts/cn";
import { Timer } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { SettingsCard, SettingsCardPanel } from "@/components/settings/settings-card";
import { STEP_KINDS } from "./step-kinds";

export const SequenceDay = ({ children }: { children: ReactNode }) => (
  <SettingsCard className="cursor-default select-none" render={<section />}>
    {children}
  </SettingsCard>
);

export const SequenceDayTitle = ({ day }: { day: number }) => (
  <h2 data-sequence-layout-id={`day:${day}`} className="text-base font-semibold">
    Day {day}
  </h2>
);

const ROW = "flex items-center gap-2.5 text-sm font-medium [&_svg]:size-4 [&_svg]:shrink-0";

type SequenceDayItemProps = ComponentProps<"button"> & { icon: ReactNode; label: string };

/** A step as a button. */
export const SequenceDayItem = ({ icon, label, className, ...props }: SequenceDayItemProps) => (
  <SettingsCardPanel
    isInteractive
    className={cn(
      "w-full text-start outline-none focus-visible:ring-2 focus-visible:ring-ring",
      "data-selected:bg-app-blue data-selected:before:bg-app-blue-muted data-selected:before:opacity-100! data-selected:**:data-[slot=step-icon]:text-app-blue-foreground",
      className,
    )}
    render={<button type="button" {...props} />}
  >
    <span className={ROW}>
      <span data-slot="step-icon" className="flex text-muted-foreground">
        {icon}
      </span>
      {label}
    </span>
  </SettingsCardPanel>
);

/** The wait before a step on the same day. */
export const SequenceDayDelay = ({ text, className, ...props }: ComponentProps<"button"> & { text: string }) => (
  <button
    type="button"
    className={cn(
      "flex items-center gap-2 self-start rounded-md px-3.5 text-xs text-muted-foreground outline-none focus-visible:ring-2 focus-visible:ring-ring [&_svg]:size-3.5",
      className,
    )}
    {...props}
  >
    <Timer />
    {text}
  </button>
);

const KINDS: readonly OutboundSequenceStep["type"][] = ["dial", "email", "sms"];

export const SequenceAdd = ({ onAdd }: { onAdd: (kind: OutboundSequenceStep["type"]) => void }) => (
  <MenuRoot>
    <MenuTrigger
      render={
        <SettingsCardPanel
          isInteractive
          className="w-full text-start outline-none focus-visible:ring-2 focus-visible:ring-ring"
          render={<button type="button" aria-label="Add Step" />}
        />
      }
    >
      <span className={cn(ROW, "text-muted-foreground")}>
        <Plus />
        Add
      </span>
    </MenuTrigger>
    <MenuPortal>
      <MenuPositioner align="start">
        <MenuPopup className="w-(--anchor-width)">
          {KINDS.map((kind) => (
            <MenuItem key={kind} onClick={() => onAdd(kind)}>
              {STEP_KINDS[kind].icon}
              {STEP_KINDS[kind].label}
            </MenuItem>
          ))}
        </MenuPopup>
      </MenuPositioner>
    </MenuPortal>
  </MenuRoot>
);
