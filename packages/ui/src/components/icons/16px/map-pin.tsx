/*
 * A closed teardrop ends in a point at y 21.5 and surrounds a round hole.
 */
import { createIcon, line } from "../create-icon";

export const MapPin16 = createIcon(
  "MapPin16",
  {},
  line(
    "M12 21.5C15.5 18.5 19.5 14.5 19.5 10.3a7.5 7.5 0 0 0-15 0C4.5 14.5 8.5 18.5 12 21.5ZM12 7.75a2.5 2.5 0 1 1 0 5 2.5 2.5 0 0 1 0-5Z",
  ),
);
