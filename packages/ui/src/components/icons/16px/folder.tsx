/*
 * One closed outline includes the raised tab and slopes into the body.
 */
import { createIcon, line } from "../create-icon";

export const Folder16 = createIcon(
  "Folder16",
  {},
  line("M4 8a3 3 0 0 1 3-3h2.4a2 2 0 0 1 1.66 .89L12.5 8H17a3 3 0 0 1 3 3v6a3 3 0 0 1-3 3H7a3 3 0 0 1-3-3Z"),
);
