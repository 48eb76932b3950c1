/*
 * Eight equal spokes run from radius 5 to radius 9, 45 degrees apart around the centre.
 */
import { createIcon, line } from "../create-icon";

export const Loader16 = createIcon(
  "Loader16",
  {},
  line(
    "M17 12L21 12M15.54 15.54L18.36 18.36M12 17L12 21M8.46 15.54L5.64 18.36M7 12L3 12M8.46 8.46L5.64 5.64M12 7L12 3M15.54 8.46L18.36 5.64",
    { strokeWidth: 1.5 },
  ),
);
