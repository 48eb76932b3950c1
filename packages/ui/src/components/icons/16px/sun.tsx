import { createIcon, line } from "../create-icon";

export const Sun16 = createIcon(
  "Sun16",
  { sized: true },
  line(
    "M12 8a4 4 0 1 1 0 8 4 4 0 0 1 0-8ZM20 12L21.5 12M17.66 17.66L18.72 18.72M12 20L12 21.5M6.34 17.66L5.28 18.72M4 12L2.5 12M6.34 6.34L5.28 5.28M12 4L12 2.5M17.66 6.34L18.72 5.28",
  ),
);
