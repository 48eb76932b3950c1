import { createIcon, line } from "../create-icon";

export const ShieldBreak16 = createIcon(
  "ShieldBreak16",
  { title: "Shield break", sized: true },
  line(
    "M15.18 4.16L18.6 5.4A2 2 0 0 1 20 7.3V11.5A8.7 8.7 0 0 1 16.07 18.82A18.5 18.5 0 0 1 12 21A14.45 14.45 0 0 1 5.72 16.69A8.3 8.3 0 0 1 4 11.5V7.3A2 2 0 0 1 5.4 5.4L11.02 3.36M12 3l-1.5 5 3 2.5-2.5 3.5 1 2.5",
  ),
);
