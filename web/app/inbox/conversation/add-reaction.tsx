import { classicReactions } from "@velto/sms/reactions";
import { Button } from "@velto/ui/components/button";
import { EmojiPicker, EmojiPickerContent, EmojiPickerSearch } from "@velto/ui/components/emoji-picker";
import { createIcon, line } from "@velto/ui/components/icons/create-icon";
import { Popover } from "@velto/ui/components/popover";
import { cn } from "@velto/ui/lib/parts/cn";
import { useState } from "react";
import { ReactionSymbol } from "./reaction-symbol";

const AddReactionIcon = createIcon(
  "AddReactionIcon",
  {},
  line("M13 4.1A8.5 8.5 0 1 0 19.9 11M8.5 14a4 4 0 0 0 6 0M9 9.5v.5M14 9.5v.5M19 3v6M16 6h6"),
);

const NAMES = Object.keys(classicReactions).toSorted();

interface AddReactionProps {
  /** The member's own reaction on this part. */
  own: string | undefined;
  onReact: (reaction: string) => void;
}

/** Chooses a reaction, or takes the member's own one back. */
export function AddReaction({ own, onReact }: AddReactionProps) {
  const [isOpen, setOpen] = useState(false);
  const toggle = (reaction: string) => {
    onReact(reaction === own ? `-${reaction}` : reaction);
    setOpen(false);
  };
  return (
    <Popover.Root open={isOpen} onOpenChange={setOpen}>
      <Popover.Trigger
        render={<Button variant="ghost" size="icon-xs" aria-label="Add Reaction" />}
        className={cn(
          "absolute bottom-0 left-full ms-1 opacity-0 group-focus-within/row:opacity-100 group-hover/row:opacity-100",
          "data-popup-open:opacity-100 pointer-coarse:opacity-100",
        )}
      >
        <AddReactionIcon aria-hidden="true" />
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Positioner side="top" align="start">
          <Popover.Popup className="flex w-72 flex-col gap-2 p-2">
            <Popover.Title className="sr-only">Add Reaction</Popover.Title>
            <div className="flex justify-between">
              {NAMES.map((name) => (
                <Button
                  key={name}
                  variant={name === own ? "default" : "ghost"}
                  size="icon-sm"
                  aria-label={`React with ${name}`}
                  aria-pressed={name === own}
                  title={name}
                  onClick={() => toggle(name)}
                >
                  <ReactionSymbol reaction={name} className="size-4" />
                </Button>
              ))}
            </div>
            {own && (
              <Button variant="outline" size="sm" onClick={() => toggle(own)}>
                <ReactionSymbol reaction={own} />
                Remove Reaction
              </Button>
            )}
            <div className="h-64">
              <EmojiPicker className="w-full" onEmojiSelect={({ emoji }) => toggle(emoji)}>
                <EmojiPickerSearch aria-label="Search Emoji" />
                <EmojiPickerContent />
              </EmojiPicker>
            </div>
          </Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  );
}
