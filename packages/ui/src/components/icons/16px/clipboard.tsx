/*
 * The board's top edge stays open between x 8.5 and 15.5, exactly where the clip sits.
 */
import { createIcon, line } from "../create-icon";

export const Clipboard16 = createIcon(
  "Clipboard16",
  { sized: true },
  line(
    "M8.5 5A3 3 0 0 0 5.5 8v9a3 3 0 0 0 3 3h7a3 3 0 0 0 3-3V8a3 3 0 0 0-3-3M9.7 3.5h4.6a1.2 1.2 0 0 1 1.2 1.2v.6a1.2 1.2 0 0 1-1.2 1.2h-4.6a1.2 1.2 0 0 1-1.2-1.2v-.6a1.2 1.2 0 0 1 1.2-1.2Z",
  ),
);
