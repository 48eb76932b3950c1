import { createIcon, line } from "../create-icon";

export const Umbrella16 = createIcon(
  "Umbrella16",
  {},
  line("M12 3v1.5M3.5 13a8.5 8.5 0 0 1 17 0ZM12 13v5.5a2.25 2.25 0 0 1-4.5 0"),
);
