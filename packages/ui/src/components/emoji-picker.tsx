import {
  type EmojiPickerListCategoryHeaderProps,
  type EmojiPickerListEmojiProps,
  type EmojiPickerListRowProps,
  EmojiPicker as Picker,
  type EmojiPickerRootProps,
  type EmojiPickerSearchProps,
  type EmojiPickerViewportProps,
} from "frimousse";
import type { CSSProperties } from "react";
import { cn } from "../lib/parts/cn";
import { loadEmojiCatalogue } from "../lib/pictures/emoji-catalogue";
import { MagnifyingGlass } from "./icons/16px/magnifying-glass";
import { Loader } from "./loader";

/** As everywhere else: the package names the systems' own fonts alone, and many Linux machines have none. */
const FONT = { "--frimousse-emoji-font": '"Emoji", sans-serif' } as CSSProperties;

/** Picks one emoji out of all, by category or by a word. `onEmojiSelect` receives it. */
export function EmojiPicker({ className, ...props }: EmojiPickerRootProps) {
  return (
    <Picker.Root
      data-slot="emoji-picker"
      resolveEmojiData={loadEmojiCatalogue}
      style={FONT}
      className={cn("isolate flex h-full w-fit flex-col overflow-hidden bg-popover text-popover-foreground", className)}
      {...props}
    />
  );
}

export function EmojiPickerSearch({ className, ...props }: EmojiPickerSearchProps) {
  return (
    <div
      data-slot="emoji-picker-search-wrapper"
      className={cn("flex h-9 shrink-0 items-center gap-2 border-b px-3", className)}
    >
      <MagnifyingGlass aria-hidden="true" className="size-4 shrink-0 opacity-50" />
      <Picker.Search
        data-slot="emoji-picker-search"
        className="h-full min-w-0 flex-1 bg-transparent text-sm outline-none disabled:cursor-not-allowed disabled:opacity-50 [&::-webkit-search-cancel-button]:appearance-none"
        {...props}
      />
    </div>
  );
}

const ROW_PARTS = {
  CategoryHeader: EmojiPickerCategoryHeader,
  Row: EmojiPickerRow,
  Emoji: EmojiPickerEmoji,
};

const MIDDLE = "absolute inset-0 flex items-center justify-center text-sm text-muted-foreground";

export function EmojiPickerContent({ className, ...props }: EmojiPickerViewportProps) {
  return (
    <Picker.Viewport
      data-slot="emoji-picker-viewport"
      className={cn("relative min-h-0 flex-1 outline-none", className)}
      {...props}
    >
      <Picker.Loading data-slot="emoji-picker-loading" className={MIDDLE}>
        <Loader size={16} />
      </Picker.Loading>
      <Picker.Empty data-slot="emoji-picker-empty" className={MIDDLE}>
        No emoji found.
      </Picker.Empty>
      <Picker.List
        data-slot="emoji-picker-list"
        aria-label="Emojis"
        className="pb-1 select-none"
        components={ROW_PARTS}
      />
    </Picker.Viewport>
  );
}

export function EmojiPickerCategoryHeader({ category, className, ...props }: EmojiPickerListCategoryHeaderProps) {
  return (
    <div
      data-slot="emoji-picker-category-header"
      className={cn("bg-popover px-3 pt-3 pb-1.5 text-xs text-muted-foreground", className)}
      {...props}
    >
      {category.label}
    </div>
  );
}

export function EmojiPickerRow({ className, ...props }: EmojiPickerListRowProps) {
  return <div data-slot="emoji-picker-row" className={cn("scroll-my-1 px-1", className)} {...props} />;
}

export function EmojiPickerEmoji({ emoji, className, ...props }: EmojiPickerListEmojiProps) {
  // The package counts from 0. For rows it must stay so: it finds the one to scroll to by that number.
  const cell = { ...props, "aria-colindex": (props["aria-colindex"] ?? 0) + 1 };
  return (
    <button
      type="button"
      data-slot="emoji-picker-emoji"
      className={cn(
        "flex size-7 cursor-default items-center justify-center rounded-md text-base data-active:bg-accent",
        className,
      )}
      {...cell}
    >
      {emoji.emoji}
    </button>
  );
}
