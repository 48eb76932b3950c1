import { createIcon, line } from "../create-icon";

export const SquareBehindSquare16 = createIcon(
  "SquareBehindSquare16",
  {},
  line(
    "M12 9h5a3 3 0 0 1 3 3v5a3 3 0 0 1-3 3h-5a3 3 0 0 1-3-3v-5a3 3 0 0 1 3-3ZM15 5.5A2.5 2.5 0 0 0 12.5 4H7a3 3 0 0 0-3 3v5.5A2.5 2.5 0 0 0 5.5 15",
  ),
);
