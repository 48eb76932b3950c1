import { createIcon, line } from "../create-icon";

export const Archive16 = createIcon(
  "Archive16",
  {},
  line(
    "M4.5 3.75h15a1.5 1.5 0 0 1 1.5 1.5v1.5a1.5 1.5 0 0 1-1.5 1.5h-15a1.5 1.5 0 0 1-1.5-1.5v-1.5a1.5 1.5 0 0 1 1.5-1.5ZM4.5 8.25V17.25a3 3 0 0 0 3 3h9a3 3 0 0 0 3-3V8.25M10 12.75h4",
    { strokeWidth: 1.5 },
  ),
);
