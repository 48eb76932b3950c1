/*
 * A rounded card holds a small stamp outline at the upper right and one writing line at the lower
 * left.
 */
import { createIcon, line } from "../create-icon";

export const Postcard = createIcon(
  "Postcard",
  { sized: true },
  line(
    "M6.5 5h11a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3h-11a3 3 0 0 1-3-3v-8a3 3 0 0 1 3-3ZM7.5 14.75h4M14.9 9h1.45a.4 .4 0 0 1 .4 .4v1.45a.4 .4 0 0 1-.4 .4h-1.45a.4 .4 0 0 1-.4-.4v-1.45a.4 .4 0 0 1 .4-.4Z",
  ),
);
