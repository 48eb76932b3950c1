import { Drawer, useGetPuck } from "@puckeditor/core";
import { Button } from "@velto/ui/components/button";
import { BuildingBlocks16 } from "@velto/ui/components/icons/16px/building-blocks";
import { Layers16 } from "@velto/ui/components/icons/16px/layers";
import { MagnifyingGlass } from "@velto/ui/components/icons/16px/magnifying-glass";
import { InputGroup, InputGroupAddon, InputGroupInput } from "@velto/ui/components/input-group";
import { Tabs, TabsList, TabsPanel, TabsTab } from "@velto/ui/components/tabs";
import { announce } from "@velto/ui/lib/screen-reader/announce";
import { GripVertical } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useState } from "react";
import { ClearSearch } from "@/components/list/clear-search";
import { LETTER_ZONE, type LetterBlockType } from "../document/letter-document";
import { CompanyLogo, type LogoKind } from "../sheet/company-logo";
import { type BlockEntry, blockLibrary, getBlockEntry } from "./block-entries";
import { useLetterEditor } from "./letter-config";

const LOGOS: Partial<Record<LetterBlockType, LogoKind>> = { SquareLogo: "square", Wordmark: "wordmark" };

const TILE =
  "[&_img]:max-h-7! flex size-8 shrink-0 items-center justify-center rounded-md bg-muted text-muted-foreground";

function BlockCard({ type, label, icon: Icon }: BlockEntry) {
  const logo = LOGOS[type];
  return (
    <span className="group-hover/card:border-border-strong group-has-focus-visible/card:ring-2 ring-ring bg-card flex h-11 items-center gap-2.5 rounded-lg border px-1.5 text-sm shadow-xs">
      <span aria-hidden="true" className={TILE}>
        {logo ? <CompanyLogo kind={logo} width={28} editing /> : <Icon className="size-4" />}
      </span>
      <span className="min-w-0 flex-1 truncate">{label}</span>
      <GripVertical className="text-muted-foreground size-3.5 opacity-60" />
    </span>
  );
}

/** A press inserts the block below the selected one; dragging places it anywhere. */
function LibraryEntry({ entry }: { entry: BlockEntry }) {
  const getPuck = useGetPuck();
  const insert = () => {
    const { appState, dispatch } = getPuck();
    const selected = appState.ui.itemSelector;
    dispatch({
      type: "insert",
      componentType: entry.type,
      destinationIndex: selected ? selected.index + 1 : appState.data.content.length,
      destinationZone: LETTER_ZONE,
    });
    announce(`${entry.label} Added`);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    // Otherwise the page builder would pick the card up, to be moved with arrow keys.
    event.preventDefault();
    event.stopPropagation();
    insert();
  };
  return (
    // The page builder makes a button of the card inside.
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions
    <div className="group/card cursor-grab" onClick={insert} onKeyDownCapture={onKeyDown}>
      <Drawer.Item name={entry.type}>{() => <BlockCard {...entry} />}</Drawer.Item>
    </div>
  );
}

function Blocks() {
  const [search, setSearch] = useState("");
  const entries = blockLibrary.filter(({ label }) => label.toLowerCase().includes(search.toLowerCase()));
  return (
    <>
      <InputGroup>
        <InputGroupAddon>
          <MagnifyingGlass />
        </InputGroupAddon>
        <InputGroupInput
          size="sm"
          type="search"
          aria-label="Search Blocks"
          placeholder="Search blocks…"
          value={search}
          onValueChange={setSearch}
        />
      </InputGroup>
      {entries.length > 0 ? (
        <Drawer>
          {entries.map((entry) => (
            <LibraryEntry key={entry.type} entry={entry} />
          ))}
        </Drawer>
      ) : (
        <div className="flex flex-col items-center gap-3 py-6">
          <p className="text-muted-foreground text-sm">No matching blocks.</p>
          <ClearSearch size="sm" onClear={() => setSearch("")} />
        </div>
      )}
    </>
  );
}

function Layers() {
  const blocks = useLetterEditor((editor) => editor.appState.data.content);
  const selectedId = useLetterEditor((editor) => editor.selectedItem?.props.id);
  const dispatch = useLetterEditor((editor) => editor.dispatch);
  if (blocks.length === 0) return <p className="text-muted-foreground py-6 text-center text-sm">No blocks</p>;
  return (
    <div className="flex flex-col gap-0.5">
      {blocks.map(({ type, props }, index) => {
        const { icon: Icon, label } = getBlockEntry(type);
        return (
          <Button
            key={props.id}
            size="sm"
            variant="ghost"
            aria-pressed={props.id === selectedId}
            className="aria-pressed:bg-accent w-full justify-start rounded-lg font-normal"
            onClick={() => dispatch({ type: "setUi", ui: { itemSelector: { index, zone: LETTER_ZONE } } })}
          >
            <Icon className="text-muted-foreground size-4" />
            <span className="min-w-0 flex-1 truncate text-start">{label}</span>
            <span className="text-muted-foreground text-xs tabular-nums">{String(index + 1).padStart(2, "0")}</span>
          </Button>
        );
      })}
    </div>
  );
}

/** Scrolls inside its panel: with its own fade, a panel would wait for that animation to end and never be removed. */
const LibraryPanel = ({ value, children }: { value: string; children: ReactNode }) => (
  <TabsPanel value={value} className="flex min-h-0 flex-col">
    <div className="letter-library flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto scroll-fade p-3 pt-2">
      {children}
    </div>
  </TabsPanel>
);

/** Two panels: the blocks that can be added, and the letter's outline. */
export function BlockLibrary() {
  return (
    <Tabs defaultValue="blocks" className="min-h-0 flex-1 gap-0">
      <TabsList className="m-3 mb-1 w-auto">
        <TabsTab value="blocks" className="h-7">
          <BuildingBlocks16 />
          Blocks
        </TabsTab>
        <TabsTab value="layers" className="h-7">
          <Layers16 />
          Layers
        </TabsTab>
      </TabsList>
      <LibraryPanel value="blocks">
        <Blocks />
      </LibraryPanel>
      <LibraryPanel value="layers">
        <Layers />
      </LibraryPanel>
    </Tabs>
  );
}
