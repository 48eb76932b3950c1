import { createIcon, line } from "../create-icon";

export const ShieldCheck16 = createIcon(
  "ShieldCheck16",
  {},
  line(
    "M12 3l6.6 2.4A2 2 0 0 1 20 7.3V11.5c0 4.5-3 7.5-8 9.5-5-2-8-5-8-9.5V7.3A2 2 0 0 1 5.4 5.4ZM8.5 12l2.5 2.5 4.5-5",
  ),
);
