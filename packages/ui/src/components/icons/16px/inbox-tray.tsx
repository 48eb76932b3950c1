/*
 * The notched lip is its own stroke at y 13.5, and the closed body slopes inward above it.
 */
import { createIcon, line } from "../create-icon";

export const InboxTray16 = createIcon(
  "InboxTray16",
  {},
  line(
    "M4 13.5h4.5l1 2.5h5l1-2.5H20M4 13.5V17a3 3 0 0 0 3 3h10a3 3 0 0 0 3-3v-3.5L17.5 6.5A2.5 2.5 0 0 0 15.2 5H8.8A2.5 2.5 0 0 0 6.5 6.5Z",
    { strokeLinecap: "square" },
  ),
);
