import { useTiptap } from "@tiptap/react";
import { Button } from "@velto/ui/components/button";
import { SparklesTwo16 } from "@velto/ui/components/icons/16px/sparkles-two";
import { insertTemplateBadge } from "./template-popover";

/** Inserts a generated passage at the caret, and opens the panel for its instructions. */
export function InsertGeneration() {
  const { editor } = useTiptap();
  return (
    <Button
      variant="ghost"
      size="xs"
      aria-label="Insert Generation"
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => insertTemplateBadge(editor, { type: "generation", attrs: { id: crypto.randomUUID() } })}
    >
      <SparklesTwo16 />
      Generation
    </Button>
  );
}
