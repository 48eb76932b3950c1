import { useGetPuck } from "@puckeditor/core";
import { Pencil } from "@velto/ui/components/icons/16px/pencil";
import { type KeyboardEvent, use, useState } from "react";
import { LETTER_ZONE, PAGE } from "../document/letter-document";
import { InlineEditingContext } from "../sheet/letter-contexts";
import { BlockLibrary } from "./block-library";
import { DesignerFrame, DesignerPanel, DesignerStatus } from "./designer-parts";
import { LetterCanvas } from "./letter-canvas";
import { useLetterEditor } from "./letter-config";
import { LetterInspector } from "./letter-inspector";
import { historyStep, shouldDeleteLetterBlock } from "./letter-keys";
import { useShortcutAnswer } from "./letter-shortcuts";
import { type LetterPanel, LetterToolbar } from "./letter-toolbar";
import { useLetterHistory } from "./use-letter-history";

function StatusBar({ isEditing, overflows }: { isEditing: boolean; overflows: boolean }) {
  const count = useLetterEditor((editor) => editor.appState.data.content.length);
  return (
    <DesignerStatus>
      <span className="flex items-center gap-1.5">
        {isEditing ? <Pencil className="size-3" /> : <span className="bg-muted-foreground/60 size-1.5 rounded-full" />}
        {isEditing ? "Editing text" : "Not saved"}
      </span>
      {overflows ? (
        <span className="text-app-yellow-foreground font-medium">Content exceeds one page</span>
      ) : (
        <span>{count} blocks · Portrait</span>
      )}
    </DesignerStatus>
  );
}

/** Removes the selected block, or steps through the letter's history. */
function useLetterKeys(isBusy: boolean, history: ReturnType<typeof useLetterHistory>) {
  const getPuck = useGetPuck();
  return (
    event: Pick<globalThis.KeyboardEvent, "altKey" | "ctrlKey" | "key" | "metaKey" | "repeat" | "shiftKey" | "target">,
  ) => {
    const target = event.target as Element;
    if (shouldDeleteLetterBlock(event, target, isBusy)) {
      const { appState, dispatch, selectedItem } = getPuck();
      const place = appState.ui.itemSelector;
      if (!place || !selectedItem) return false;
      dispatch({ type: "remove", index: place.index, zone: place.zone ?? LETTER_ZONE });
      dispatch({ type: "setUi", ui: { itemSelector: null } });
      return true;
    }
    const step = historyStep(event, target);
    if (step) history[step]();
    return !!step;
  };
}

/** The designer around the page builder's canvas. */
export function LetterWorkspace() {
  const { editingField, setEditingField } = use(InlineEditingContext);
  const [preview, setPreview] = useState(false);
  const [panel, setPanel] = useState<LetterPanel | null>(null);
  const [paperHeight, setPaperHeight] = useState(PAGE.height);
  const history = useLetterHistory();
  const press = useLetterKeys(editingField !== null || preview, history);
  useShortcutAnswer(press);

  const onKeyDown = (event: KeyboardEvent) => {
    // Events from the sheet's frame arrive here, too, because React passes them along its component tree.
    if ((event.target as Element).ownerDocument !== document || !press(event.nativeEvent)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <DesignerFrame data-panel={panel} onKeyDownCapture={onKeyDown}>
      <LetterToolbar
        history={history}
        panel={panel}
        onPanelChange={setPanel}
        preview={preview}
        onPreviewChange={setPreview}
        endEditing={() => setEditingField(null)}
      />
      <div className="relative flex min-h-0 flex-1">
        {!preview && (
          <DesignerPanel side="blocks" aria-label="Letter Blocks">
            <BlockLibrary />
          </DesignerPanel>
        )}
        <LetterCanvas preview={preview} paperHeight={paperHeight} onPaperHeightChange={setPaperHeight} />
        {!preview && (
          <DesignerPanel side="design" aria-label="Letter Design">
            <LetterInspector />
          </DesignerPanel>
        )}
      </div>
      <StatusBar isEditing={editingField !== null} overflows={paperHeight > PAGE.height + 1} />
    </DesignerFrame>
  );
}
