import { createIcon, line } from "../create-icon";

export const Strikethrough16 = createIcon(
  "Strikethrough16",
  {},
  line(
    "M17 7.5A4.2 4.2 0 0 0 13 4.5h-2.2a3.8 3.8 0 0 0-3 6M4 12h16M7 16.5a4.2 4.2 0 0 0 4 3h2.2a3.8 3.8 0 0 0 3.7-4.7",
  ),
);
