import { createIcon, line } from "../create-icon";

export const SquareChecklist16 = createIcon(
  "SquareChecklist16",
  {},
  line(
    "M6.75 3.75h10.5a3 3 0 0 1 3 3v10.5a3 3 0 0 1-3 3h-10.5a3 3 0 0 1-3-3v-10.5a3 3 0 0 1 3-3ZM7 9l1.25 1.25 2.5-2.75M14 9h3.25M7 15l1.25 1.25 2.5-2.75M14 15h3.25",
    { strokeWidth: 1.5 },
  ),
);
