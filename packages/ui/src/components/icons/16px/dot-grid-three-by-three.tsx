/*
 * Nine stroked circles of radius 1 are centred at 5, 12 and 19 on both axes. Each needs two half
 * arcs, since one arc cannot close a circle.
 */
import { createIcon, line } from "../create-icon";

export const DotGridThreeByThree16 = createIcon(
  "DotGridThreeByThree16",
  { title: "Dot grid three by three", sized: true },
  line(
    "M5 4a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM12 4a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM19 4a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM5 11a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM12 11a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM19 11a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM5 18a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM12 18a1 1 0 1 1 0 2 1 1 0 0 1 0-2ZM19 18a1 1 0 1 1 0 2 1 1 0 0 1 0-2Z",
  ),
);
