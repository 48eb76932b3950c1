import { createIcon, line } from "../create-icon";

export const VolumeHalf16 = createIcon(
  "VolumeHalf16",
  { open: ["data-slot"] },
  line(
    "M2.5 9.9Q2.5 8.5 3.9 8.5L5.7 8.5Q6.5 8.5 7.09 7.96L10.61 4.8Q11.5 4 11.5 5.2L11.5 18.8Q11.5 20 10.61 19.2L7.09 16.04Q6.5 15.5 5.7 15.5L3.9 15.5Q2.5 15.5 2.5 14.1ZM15.04 8.46A5 5 0 0 1 15.04 15.54",
  ),
);
