import { createIcon, line } from "../create-icon";

export const TestTube16 = createIcon(
  "TestTube16",
  { sized: true },
  line("M7 4h10M8.5 4v12.5a3.5 3.5 0 0 0 7 0V4M8.5 11.5h7"),
);
