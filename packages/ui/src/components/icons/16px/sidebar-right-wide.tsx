import { createIcon, line } from "../create-icon";

export const SidebarRightWide16 = createIcon(
  "SidebarRightWide16",
  {},
  line("M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-10a3 3 0 0 1 3-3ZM14 4v16"),
);
