"use no memo";

import { Combobox as ComboboxPrimitive } from "@base-ui/react/combobox";
import { useVirtualizer, type Virtualizer } from "@tanstack/react-virtual";
import {
  type ReactNode,
  type RefObject,
  useDeferredValue,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { Combobox, ComboboxEmpty, ComboboxInput } from "../combobox";
import { useIconPicker } from "./context";

const GRID_COLUMNS = 8;
const ROW_HEIGHT = 48;
const PADDING = 8;

export type PickerItem = {
  id: string;
  label: string;
  /** Further words by which it is found. */
  keywords?: string;
  content: ReactNode;
};

type Rows = Virtualizer<HTMLDivElement, Element>;

type PickerGridProps<Item extends PickerItem> = {
  items: readonly Item[];
  /** The id of the chosen item. */
  selected?: string;
  onSelect: (item: Item) => void;
  kind: "icons" | "emojis";
  /** What the status line says about the highlighted item. */
  footer?: (item: Item | undefined) => ReactNode;
};

/** Search, grid and status line of one tab. The focus stays in the search field while the keys move the highlight. */
export function PickerGrid<Item extends PickerItem>({
  items,
  selected,
  onSelect,
  kind,
  footer,
}: PickerGridProps<Item>) {
  const { disabled, search, awaitsSearchRef } = useIconPicker();
  useEffect(() => {
    if (awaitsSearchRef.current) search.current?.focus();
    awaitsSearchRef.current = false;
  }, [search, awaitsSearchRef]);
  const [text, setText] = useState("");
  const [highlighted, setHighlighted] = useState<Item>();
  const rows = useRef<Rows>(null);

  const [taken, setTaken] = useState("");
  const deferred = useDeferredValue(text);
  const query = (taken === text ? text : deferred).trim().toLocaleLowerCase();
  const matches = useMemo(
    () =>
      query
        ? items.filter(({ id, label, keywords = "" }) =>
            `${label} ${keywords} ${id}`.toLocaleLowerCase().includes(query),
          )
        : items,
    [items, query],
  );

  return (
    <Combobox
      inline
      open
      grid
      virtualized
      items={items}
      filteredItems={matches}
      value={items.find(({ id }) => id === selected) ?? null}
      isItemEqualToValue={(item: Item, value: Item) => item.id === value.id}
      itemToStringLabel={({ label }: Item) => label}
      onValueChange={(item: Item | null) => item && onSelect(item)}
      inputValue={text}
      onInputValueChange={(next, { reason }) => {
        if (reason === "input-change" || reason === "input-clear" || reason === "clear-press") setText(next);
      }}
      onItemHighlighted={(item, { reason, index }) => {
        setHighlighted(item);
        if (!item || reason === "pointer") return;
        queueMicrotask(() => rows.current?.scrollToIndex(Math.floor(index / GRID_COLUMNS), { align: "auto" }));
      }}
      disabled={disabled}
    >
      <ComboboxInput
        ref={search}
        showTrigger={false}
        aria-label={`Search ${kind}`}
        placeholder={`Search ${kind}…`}
        onKeyDownCapture={({ key }) => {
          // Enter means the first match of the whole text typed, while the grid may still show the matches of its first
          // letters.
          if (key === "Enter") flushSync(() => setTaken(text));
        }}
      />
      <ComboboxEmpty className="empty:-mb-2">{`No ${kind} found.`}</ComboboxEmpty>
      <ComboboxPrimitive.List
        aria-label={kind === "icons" ? "Icons" : "Emojis"}
        aria-colcount={GRID_COLUMNS}
        aria-rowcount={Math.ceil(matches.length / GRID_COLUMNS)}
        className="-mx-3 flex min-h-0 flex-1 flex-col outline-none"
      >
        <VirtualizedPickerRows items={matches} rows={rows} />
      </ComboboxPrimitive.List>
      <output className="-mx-3 flex h-10 shrink-0 items-center truncate border-t px-4 text-muted-foreground">
        {footer?.(highlighted) ?? highlighted?.label ?? "Choose an icon"}
      </output>
    </Combobox>
  );
}

/** Draws the rows in view only: there are thousands of emoji. */
function VirtualizedPickerRows({ items, rows }: { items: readonly PickerItem[]; rows: RefObject<Rows | null> }) {
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const virtualizer = useVirtualizer({
    count: Math.ceil(items.length / GRID_COLUMNS),
    getScrollElement: () => scroller,
    estimateSize: () => ROW_HEIGHT,
    getItemKey: (row) => items[row * GRID_COLUMNS]?.id ?? row,
    overscan: 2,
    paddingStart: PADDING,
    paddingEnd: PADDING,
    scrollPaddingStart: PADDING,
    scrollPaddingEnd: PADDING,
  });
  useImperativeHandle(rows, () => virtualizer, [virtualizer]);

  return (
    <div
      ref={setScroller}
      role="presentation"
      className="min-h-0 flex-1 scroll-fade overflow-y-auto overscroll-contain px-3 [--scroll-fade-size:1rem]"
    >
      <div role="presentation" className="relative w-full" style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ key, index: row, start }) => (
          <ComboboxPrimitive.Row
            key={key}
            aria-rowindex={row + 1}
            className="absolute inset-x-0 top-0 grid grid-cols-8 gap-1"
            style={{ height: ROW_HEIGHT, translate: `0 ${start}px` }}
          >
            {items.slice(row * GRID_COLUMNS, (row + 1) * GRID_COLUMNS).map((item, column) => (
              <ComboboxPrimitive.Item
                key={item.id}
                value={item}
                index={row * GRID_COLUMNS + column}
                aria-colindex={column + 1}
                aria-rowindex={row + 1}
                aria-label={item.label}
                title={item.label}
                className="flex h-11 cursor-default items-center justify-center rounded-lg text-2xl leading-none ring-border outline-none ring-inset select-none data-highlighted:bg-accent data-highlighted:ring-1 data-selected:bg-accent data-selected:ring-1 data-selected:ring-border-strong"
              >
                {item.content}
              </ComboboxPrimitive.Item>
            ))}
          </ComboboxPrimitive.Row>
        ))}
      </div>
    </div>
  );
}
