import { createIcon, line } from "../create-icon";

export const Trash = createIcon(
  "Trash",
  { sized: true },
  line(
    "M4 7h16M9 7V5a1.5 1.5 0 0 1 1.5-1.5h3A1.5 1.5 0 0 1 15 5v2M5.5 7l.75 11.15A2 2 0 0 0 8.25 20h7.5a2 2 0 0 0 2-1.85L18.5 7M9.75 11v5M14.25 11v5",
  ),
);
