import { createIcon, line } from "../create-icon";

export const VolumeFull16 = createIcon(
  "VolumeFull16",
  {},
  line(
    "M2.5 9.9Q2.5 8.5 3.9 8.5L5.7 8.5Q6.5 8.5 7.09 7.96L10.61 4.8Q11.5 4 11.5 5.2L11.5 18.8Q11.5 20 10.61 19.2L7.09 16.04Q6.5 15.5 5.7 15.5L3.9 15.5Q2.5 15.5 2.5 14.1ZM14.84 8.99A4.5 4.5 0 0 1 14.84 15.01M17.86 5.64A9 9 0 0 1 17.86 18.36",
  ),
);
