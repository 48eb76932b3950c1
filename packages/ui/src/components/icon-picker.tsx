import { type ReactNode, useRef, useState } from "react";
import { cn } from "../lib/parts/cn";
import type { Styled } from "../lib/parts/create-part";
import { Button, type ButtonProps } from "./button";
import { IconPickerContext, useIconPicker } from "./icon-picker/context";
import { EmojiPanel } from "./icon-picker/emoji-panel";
import { IconPanel } from "./icon-picker/icon-panel";
import { IconPickerIcon, type IconPickerValue } from "./icon-picker/value";
import { Popover, type PopoverPrimitive } from "./popover";
import { Tabs, TabsList, TabsPanel, TabsTab } from "./tabs";

export type IconPickerProps = Omit<PopoverPrimitive.Root.Props, "children"> & {
  /** When given, the picker keeps no value of its own. */
  value?: IconPickerValue | null;
  defaultValue?: IconPickerValue | null;
  onValueChange?: (value: IconPickerValue | null) => void;
  disabled?: boolean;
  /** Off, the popup stays open when an icon or emoji is chosen or removed. */
  closeOnSelect?: boolean;
  children?: ReactNode;
};

/** Marks something with a small coloured icon or an emoji. */
export function IconPicker({
  value: given,
  defaultValue = null,
  onValueChange,
  disabled = false,
  closeOnSelect = true,
  open,
  defaultOpen = false,
  onOpenChange,
  actionsRef,
  children,
  ...props
}: IconPickerProps) {
  const [kept, setKept] = useState(defaultValue);
  const [opened, setOpened] = useState(defaultOpen);
  const ownActions = useRef<PopoverPrimitive.Root.Actions>(null);
  const actions = actionsRef ?? ownActions;
  const search = useRef<HTMLInputElement>(null);
  const awaitsSearchRef = useRef(false);
  const value = given === undefined ? kept : given;

  const change = (next: IconPickerValue | null, close = false) => {
    if (disabled) return;
    if (given === undefined) setKept(next);
    if (close && closeOnSelect) actions.current?.close();
    onValueChange?.(next);
  };

  return (
    <IconPickerContext value={{ value, change, disabled, search, awaitsSearchRef }}>
      <Popover.Root
        open={open ?? opened}
        onOpenChange={(next, details) => {
          onOpenChange?.(next, details);
          if (!details.isCanceled) setOpened(next);
        }}
        actionsRef={actions}
        {...props}
      >
        {children}
      </Popover.Root>
    </IconPickerContext>
  );
}

/** The button that shows the choice and opens the popup. */
export function IconPickerTrigger({
  variant = "ghost",
  size = "icon",
  disabled = false,
  children,
  ...props
}: ButtonProps) {
  const picker = useIconPicker();
  return (
    <Popover.Trigger
      render={<Button variant={variant} size={size} />}
      aria-label={picker.value ? `Change icon: ${picker.value.label}` : "Choose icon"}
      disabled={picker.disabled || disabled}
      {...(props as Omit<PopoverPrimitive.Trigger.Props, "className">)}
    >
      {children ?? <IconPickerIcon value={picker.value} />}
    </Popover.Trigger>
  );
}

export function IconPickerPopup({ className, children, ...props }: Styled<PopoverPrimitive.Popup.Props>) {
  const { search, awaitsSearchRef } = useIconPicker();
  return (
    <Popover.Portal>
      <Popover.Positioner align="start">
        <Popover.Popup
          aria-label="Choose icon"
          initialFocus={(type) => {
            awaitsSearchRef.current = type !== "touch" && !search.current;
            return type === "touch" || search.current;
          }}
          className={cn(
            "w-100 max-w-[calc(100vw-1rem)] p-0 ease-out data-ending-style:scale-98 data-starting-style:scale-98",
            className,
          )}
          {...props}
        >
          <IconPickerContent />
          {children}
        </Popover.Popup>
      </Popover.Positioner>
    </Popover.Portal>
  );
}

function IconPickerContent() {
  const { value, change, disabled, awaitsSearchRef } = useIconPicker();
  const [firstTab] = useState(value?.type === "emoji" ? "emojis" : "icons");
  const panel = "flex min-h-0 flex-col gap-2 px-3 pt-3";
  return (
    <Tabs
      defaultValue={firstTab}
      className="h-[min(410px,var(--available-height))] gap-0 has-data-custom-color:h-[min(538px,var(--available-height))]"
    >
      <div className="flex items-center justify-between border-b px-3">
        <TabsList
          variant="underline"
          // A click on a tab moves the focus to its search field. The arrow keys only pass by the tabs.
          onClickCapture={({ detail }) => {
            awaitsSearchRef.current = detail > 0;
          }}
        >
          <TabsTab value="icons">Icons</TabsTab>
          <TabsTab value="emojis">Emojis</TabsTab>
        </TabsList>
        {value && (
          <Button variant="ghost" size="sm" disabled={disabled} onClick={() => change(null, true)}>
            Remove
          </Button>
        )}
      </div>
      <TabsPanel value="icons" className={panel}>
        <IconPanel />
      </TabsPanel>
      <TabsPanel value="emojis" className={panel}>
        <EmojiPanel />
      </TabsPanel>
    </Tabs>
  );
}
