import { Popover } from "@base-ui/react/popover";
import {
  createContext,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  use,
  useCallback,
  useId,
  useRef,
  useState,
} from "react";
import type { ComposerItem } from "./query";

interface Registration {
  element: HTMLElement;
  disabled: boolean;
}

export interface ComposerSuggestionsProps<Item extends ComposerItem = ComposerItem> {
  /** There may be suggestions at all. */
  enabled: boolean;
  items: readonly Item[];
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onItemSelect: (item: Item) => void;
  /** Read out when suggestions appear. */
  getSuggestionsAnnouncement?: ((count: number) => string) | undefined;
  children?: ReactNode;
}

export const defaultAnnouncement = (count: number): string =>
  `${count} suggestion${count === 1 ? "" : "s"} available. Use the up and down arrow keys to navigate.`;

function useController<Item extends ComposerItem>({
  enabled,
  items,
  open,
  onOpenChange,
  onItemSelect,
}: ComposerSuggestionsProps<Item>) {
  const listId = useId();
  const [keptId, setKeptId] = useState<string>();
  const [registry, setRegistry] = useState<ReadonlyMap<string, Registration>>(new Map());
  const [list, registerList] = useState<HTMLElement | null>(null);

  const canChoose = ({ id, disabled }: ComposerItem) => !disabled && registry.get(id)?.disabled === false;
  const enabledItems = items.filter(canChoose);
  const highlighted = enabledItems.find(({ id }) => id === keptId) ?? enabledItems[0];
  const highlightedId = highlighted?.id;

  const close = () => {
    onOpenChange(false);
    setKeptId(undefined);
  };
  const selectItem = (item: Item) => {
    if (!open || !canChoose(item)) return;
    onItemSelect(item);
    close();
  };
  const moveHighlight = (step: 1 | -1) => {
    if (!highlighted) return;
    const index = enabledItems.indexOf(highlighted) + step;
    const next = enabledItems.at(index % enabledItems.length)!;
    setKeptId(next.id);
    registry.get(next.id)?.element.scrollIntoView({ block: "nearest" });
  };

  const isTaken = (event: KeyboardEvent) =>
    !open || event.defaultPrevented || event.nativeEvent.isComposing || event.keyCode === 229;
  /** For fields in which another key than Enter and Tab chooses, too. */
  const selectHighlighted = (event: KeyboardEvent) => {
    if (isTaken(event) || !highlighted) return;
    event.preventDefault();
    selectItem(highlighted);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (isTaken(event)) return;
    if (event.key === "Tab") return close();
    if (event.key === "Escape") {
      // An enclosing dialog stays open.
      event.stopPropagation();
      close();
    } else if (event.key === "ArrowDown") moveHighlight(1);
    else if (event.key === "ArrowUp") moveHighlight(-1);
    else if (event.key === "Enter" && !event.shiftKey) {
      if (highlighted) selectItem(highlighted);
    } else return;
    event.preventDefault();
  };

  const registerItem = useCallback((id: string, registration: Registration | undefined) => {
    setRegistry((known) => {
      const next = new Map(known);
      if (registration) next.set(id, registration);
      else next.delete(id);
      return next;
    });
  }, []);

  return {
    items,
    listId,
    list,
    count: enabledItems.length,
    highlightedId,
    close,
    highlightItem: (item: Item) => setKeptId(item.id),
    selectItem,
    selectHighlighted,
    registerItem,
    registerList,
    inputProps: {
      onKeyDown,
      ...(enabled && { "aria-autocomplete": "list" as const, "aria-haspopup": "listbox" as const }),
      ...(open &&
        list && {
          "aria-controls": list.id,
          "aria-activedescendant": highlightedId === undefined ? undefined : registry.get(highlightedId)?.element.id,
        }),
    },
  };
}

type Controller = ReturnType<typeof useController<ComposerItem>>;

export const ComposerSuggestionsContext = createContext<Controller | null>(null);
export const useComposerSuggestionsContext = () => use(ComposerSuggestionsContext);

/** Keeps the list of suggestions: what is highlighted, what the keys of the field do, what is read out. */
export function ComposerSuggestions<Item extends ComposerItem>(props: ComposerSuggestionsProps<Item>) {
  const { open, getSuggestionsAnnouncement = defaultAnnouncement, children } = props;
  const controller = useController(props as unknown as ComposerSuggestionsProps);
  const { list, count, close } = controller;
  return (
    <ComposerSuggestionsContext value={controller}>
      <Popover.Root open={open} onOpenChange={(next) => !next && close()}>
        {children}
      </Popover.Root>
      <div role="status" aria-atomic="true" className="sr-only">
        {open && list && count > 0 ? getSuggestionsAnnouncement(count) : ""}
      </div>
    </ComposerSuggestionsContext>
  );
}

/** What makes an element one of the suggestions. Outside of a composer it only looks like one. */
export function useComposerItem(item: ComposerItem, disabled = item.disabled ?? false) {
  const controller = useComposerSuggestionsContext();
  const register = controller?.registerItem;
  const { id } = item;
  const registered = useRef<HTMLElement>(null);
  const ref = useCallback(
    (element: HTMLElement | null) => {
      registered.current = element;
      register?.(id, element ? { element, disabled } : undefined);
    },
    [register, id, disabled],
  );
  const highlighted = controller?.highlightedId === id;
  const behaviour = controller && {
    role: "option",
    tabIndex: -1,
    id: `${controller.listId}-${encodeURIComponent(id)}`,
    "aria-selected": highlighted,
    // The caret stays in the field.
    onMouseDown: (event: MouseEvent) => event.preventDefault(),
    onPointerMove: (_event: PointerEvent) => {
      if (!disabled && !highlighted) controller.highlightItem(item);
    },
    onClick: () => {
      if (!disabled) controller.selectItem(item);
    },
  };
  const state = {
    ...(disabled && { "aria-disabled": true, "data-disabled": "" }),
    ...(highlighted && { "data-highlighted": "" }),
  };
  return { highlighted, props: { ...behaviour, ...state }, ref };
}
