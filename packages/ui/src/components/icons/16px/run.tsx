import { createIcon, line } from "../create-icon";

export const Run16 = createIcon(
  "Run16",
  {},
  line("M7 4h10a3 3 0 0 1 3 3v10a3 3 0 0 1-3 3h-10a3 3 0 0 1-3-3v-10a3 3 0 0 1 3-3ZM10 8.8l5 3.2l-5 3.2Z"),
);
