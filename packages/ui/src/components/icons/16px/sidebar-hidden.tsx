import { createIcon, line } from "../create-icon";

export const SidebarHidden = createIcon(
  "SidebarHidden",
  {},
  line("M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3ZM8 8.5v7"),
);
