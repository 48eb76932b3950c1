import { createIcon, line } from "../create-icon";

export const CreditCard20 = createIcon(
  "CreditCard20",
  { sized: true },
  line("M6 5h12a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3h-12a3 3 0 0 1-3-3v-8a3 3 0 0 1 3-3ZM3 10h18", {
    strokeLinecap: "square",
  }),
);
