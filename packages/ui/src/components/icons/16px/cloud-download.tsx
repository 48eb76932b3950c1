/*
 * The cloud's bottom edge is left open so the download arrow can pass through.
 */
import { createIcon, line } from "../create-icon";

export const CloudDownload16 = createIcon(
  "CloudDownload16",
  {},
  line("M8 18.5H7A4.5 4.5 0 0 1 6.4 9.54 6 6 0 0 1 17.9 9.8 4.4 4.4 0 0 1 17 18.5H16M12 12v9M8.5 17.5l3.5 3.5 3.5-3.5"),
);
