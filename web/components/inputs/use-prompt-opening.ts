import type { Combobox } from "@base-ui/react/combobox";
import { useState } from "react";

/**
 * Opens a picker's list with the press itself. By itself it opens a frame later: on a busy machine the trigger would take the
 * first letters meanwhile, and change the value to whatever begins with them.
 */
export function usePromptOpening() {
  const [open, setOpen] = useState(false);
  const onMouseDown: Combobox.Trigger.Props["onMouseDown"] = (event) => {
    if (event.button !== 0) return;
    event.preventBaseUIHandler();
    event.preventDefault();
    setOpen(!open);
  };
  return { list: { open, onOpenChange: setOpen }, trigger: { onMouseDown } };
}
