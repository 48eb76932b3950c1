/*
 * Z returns the pen to (13.75, 3.75) to start the fold; two text lines follow.
 */
import { createIcon, line } from "../create-icon";

export const FileText16 = createIcon(
  "FileText16",
  {},
  line(
    "M13.75 3.75H8.25a3 3 0 0 0-3 3V17.25a3 3 0 0 0 3 3H15.75a3 3 0 0 0 3-3V8.75ZV7.25a1.5 1.5 0 0 0 1.5 1.5H18.75M9 12.75h6M9 16.5h3.5",
    { strokeWidth: 1.5 },
  ),
);
