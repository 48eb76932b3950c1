import { createIcon, line } from "../create-icon";

export const Sleep16 = createIcon(
  "Sleep16",
  { title: "Sleep", sized: true },
  line("M3.5 13h6.5l-6.5 7.5H10M13 9h4l-4 5h4M17.5 3h3l-3 3.5h3"),
);
