/*
 * The front flap starts and closes at (4, 17.5), the point where the back panel begins, so the two
 * meet there.
 */
import { createIcon, line } from "../create-icon";

export const FolderOpen16 = createIcon(
  "FolderOpen16",
  { sized: true },
  line(
    "M4 17.5V7.5a2.5 2.5 0 0 1 2.5-2.5h2.9a2 2 0 0 1 1.66 .89L12.5 8H16a2.5 2.5 0 0 1 2.5 2.5V11.5M4 17.5l2-4.6a2.25 2.25 0 0 1 2.1-1.4H20.2a1.2 1.2 0 0 1 1.1 1.7L19 18.6A2.4 2.4 0 0 1 16.8 20H6.5A2.5 2.5 0 0 1 4 17.5Z",
  ),
);
