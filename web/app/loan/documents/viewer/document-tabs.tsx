import { Button } from "@velto/ui/components/button";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { ToggleGroup, ToggleGroupItem } from "@velto/ui/components/toggle-group";
import { useEffect, useRef } from "react";
import type { ViewerDocument } from "./document-viewer";
import { SIDEWAYS } from "./viewer-states";

export function DocumentTabs({
  documents,
  activeDocumentId,
  onActiveDocumentChange,
  onDocumentClose,
}: {
  documents: ViewerDocument[];
  activeDocumentId?: string;
  onActiveDocumentChange: (id: string) => void;
  onDocumentClose: (id: string) => void;
}) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    row.current?.querySelector("[data-pressed]")?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }, [activeDocumentId]);
  return (
    <div className="shrink-0 border-b">
      <div ref={row} className={SIDEWAYS}>
        <ToggleGroup
          aria-label="Open documents"
          value={activeDocumentId === undefined ? [] : [activeDocumentId]}
          onValueChange={([id]) => id && onActiveDocumentChange(id)}
        >
          {documents.map(({ id, name }) => (
            <div key={id} className="group/tab relative flex shrink-0">
              <ToggleGroupItem
                value={id}
                title={name}
                className="max-w-48 justify-start ps-3 pe-8 data-pressed:bg-app-blue-muted data-pressed:text-app-blue-foreground"
              >
                <span className="truncate">{name}</span>
              </ToggleGroupItem>
              <Button
                variant="ghost"
                size="icon-xs"
                aria-label={`Close ${name}`}
                onClick={() => onDocumentClose(id)}
                className="absolute end-1 top-1 opacity-0 group-focus-within/tab:opacity-100 group-hover/tab:opacity-100 group-has-data-pressed/tab:opacity-100"
              >
                <Cross />
              </Button>
            </div>
          ))}
        </ToggleGroup>
      </div>
    </div>
  );
}
