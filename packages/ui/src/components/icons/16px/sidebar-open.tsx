import { createIcon, line, solid } from "../create-icon";

export const SidebarOpen = createIcon(
  "SidebarOpen",
  {},
  solid("M7 4h3v16H7a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3Z"),
  line("M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3Z"),
);
