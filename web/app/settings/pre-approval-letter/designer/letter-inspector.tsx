import { Puck } from "@puckeditor/core";
import { Button } from "@velto/ui/components/button";
import { ArrowDown16 } from "@velto/ui/components/icons/16px/arrow-down";
import { ArrowUp16 } from "@velto/ui/components/icons/16px/arrow-up";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { FileBend16 } from "@velto/ui/components/icons/16px/file-bend";
import { Pencil } from "@velto/ui/components/icons/16px/pencil";
import { SquareBehindSquare16 } from "@velto/ui/components/icons/16px/square-behind-square";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import { handOverFocus } from "@velto/ui/lib/focus/hand-over-focus";
import { Paintbrush } from "lucide-react";
import { use } from "react";
import { LETTER_ZONE, type LetterBlock, textsOf } from "../document/letter-document";
import { InlineEditingContext } from "../sheet/letter-contexts";
import { getBlockEntry } from "./block-entries";
import { EditorAction } from "./editor-action";
import { useLetterEditor } from "./letter-config";

function BlockActions({ index, zone }: { index: number; zone: string }) {
  const { setEditingField } = use(InlineEditingContext);
  const dispatch = useLetterEditor((editor) => editor.dispatch);
  const count = useLetterEditor((editor) => editor.appState.data.content.length);
  const moveTo = (destinationIndex: number) => {
    dispatch({ type: "reorder", sourceIndex: index, destinationIndex, destinationZone: zone });
    dispatch({ type: "setUi", ui: { itemSelector: { index: destinationIndex, zone } } });
  };
  const remove = () => {
    setEditingField(null);
    dispatch({ type: "remove", index, zone });
  };
  return (
    <div className="flex justify-between">
      <EditorAction label="Move Up" disabled={index === 0} onClick={() => moveTo(index - 1)}>
        <ArrowUp16 />
      </EditorAction>
      <EditorAction label="Move Down" disabled={index === count - 1} onClick={() => moveTo(index + 1)}>
        <ArrowDown16 />
      </EditorAction>
      <EditorAction
        label="Duplicate Block"
        onClick={() => dispatch({ type: "duplicate", sourceIndex: index, sourceZone: zone })}
      >
        <SquareBehindSquare16 />
      </EditorAction>
      <EditorAction label="Delete Block" className="hover:text-destructive-foreground" onClick={remove}>
        <Trash />
      </EditorAction>
    </div>
  );
}

function EditButtons({ block }: { block: LetterBlock }) {
  const { setEditingField } = use(InlineEditingContext);
  return textsOf(block.type).map(([prop, label]) => (
    <Button
      key={prop}
      size="sm"
      variant="outline"
      className="w-full"
      onClick={() => setEditingField(`${block.props.id}:${prop}`)}
    >
      <Pencil />
      Edit {label}
    </Button>
  ));
}

const UsLetter = () => (
  <div className="flex items-center gap-2.5 rounded-lg border p-2.5">
    <FileBend16 className="text-muted-foreground size-5" />
    <div>
      <p className="text-sm/4 font-medium">US Letter</p>
      <p className="text-muted-foreground text-xs">8.5 × 11 in · Portrait</p>
    </div>
  </div>
);

/** The selected block, or the style of the whole letter. */
export function LetterInspector() {
  const { setEditingField } = use(InlineEditingContext);
  const selected = useLetterEditor((editor) => editor.selectedItem);
  const place = useLetterEditor((editor) => editor.appState.ui.itemSelector);
  const dispatch = useLetterEditor((editor) => editor.dispatch);
  const close = (button: Element) => {
    handOverFocus(button, button.previousElementSibling);
    setEditingField(null);
    dispatch({ type: "setUi", ui: { itemSelector: null } });
  };
  return (
    <>
      <header className="flex h-12 shrink-0 items-center gap-2 border-b ps-4 pe-2">
        <Paintbrush aria-hidden="true" className="text-muted-foreground size-4" />
        <h2 tabIndex={-1} className="min-w-0 flex-1 truncate text-sm font-medium outline-none">
          {selected ? getBlockEntry(selected.type).label : "Letter Style"}
        </h2>
        {selected && (
          <EditorAction label="Letter Style" onClick={({ currentTarget }) => close(currentTarget)}>
            <Cross />
          </EditorAction>
        )}
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto scroll-fade p-4">
        {selected && place ? (
          <>
            <BlockActions index={place.index} zone={place.zone ?? LETTER_ZONE} />
            <EditButtons block={selected} />
          </>
        ) : (
          <UsLetter />
        )}
        <div className="pt-2">
          <Puck.Fields wrapFields={false} />
        </div>
      </div>
    </>
  );
}
