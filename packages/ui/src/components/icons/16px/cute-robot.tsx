/*
 * One path draws the head, antenna, eyes and the separate ear strokes beside it.
 */
import { createIcon, line } from "../create-icon";

export const CuteRobot16 = createIcon(
  "CuteRobot16",
  { title: "Cute robot", sized: true },
  line(
    "M9 8h6a4 4 0 0 1 4 4v4a4 4 0 0 1-4 4h-6a4 4 0 0 1-4-4v-4a4 4 0 0 1 4-4ZM12 8V4M9.5 13v1.5M14.5 13v1.5M2 13v2M22 13v2",
  ),
);
