import { createIcon, line } from "../create-icon";

export const Skip16 = createIcon(
  "Skip16",
  { title: "Skip", sized: true },
  line("M4.5 6.5Q4.5 4.5 6.2 5.56L14.8 10.94Q16.5 12 14.8 13.06L6.2 18.44Q4.5 19.5 4.5 17.5ZM19.5 5v14"),
);
