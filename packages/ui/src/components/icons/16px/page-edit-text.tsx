/*
 * The page stays open at the lower right so the closed pencil outline does not cross it.
 */
import { createIcon, line } from "../create-icon";

export const PageEditText16 = createIcon(
  "PageEditText16",
  {},
  line(
    "M7 4H15A3 3 0 0 1 18 7V10.5M11 20H7A3 3 0 0 1 4 17V7A3 3 0 0 1 7 4M8 8.5h6M8 12.5h3M12.5 20.5V18l5.5-5.5 2.5 2.5-5.5 5.5Z",
    { strokeLinecap: "square" },
  ),
);
