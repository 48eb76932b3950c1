import { createIcon, solid } from "../create-icon";

export const Table16 = createIcon(
  "Table16",
  { sized: true },
  solid(
    "M7 3H17A4 4 0 0 1 21 7V17A4 4 0 0 1 17 21H7A4 4 0 0 1 3 17V7A4 4 0 0 1 7 3ZM19 7V9H5V7A2 2 0 0 1 7 5H17A2 2 0 0 1 19 7ZM5 11H9V19H7A2 2 0 0 1 5 17ZM19 11H11V19H17A2 2 0 0 0 19 17Z",
  ),
);
