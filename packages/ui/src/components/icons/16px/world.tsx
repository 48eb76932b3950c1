import { createIcon, line } from "../create-icon";

export const World16 = createIcon(
  "World16",
  {},
  line(
    "M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18ZM5.64 5.64l12.72 12.72M18.36 5.64A9 3.6-45 0 1 5.64 18.36 9 3.6-45 0 1 18.36 5.64Z",
  ),
);
