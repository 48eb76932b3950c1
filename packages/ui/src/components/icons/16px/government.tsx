/*
 * A closed roof triangle stands over three short columns and a base line.
 */
import { createIcon, line } from "../create-icon";

export const Government16 = createIcon(
  "Government16",
  {},
  line("M3.5 9.5L12 4l8.5 5.5ZM6 13v3.5M12 13v3.5M18 13v3.5M3.5 20h17"),
);
