/*
 * Fills a book silhouette; the lower page strip winds like the outline, so only even-odd filling
 * makes it a hole.
 */
import { createIcon, solid } from "../create-icon";

export const Book16 = createIcon(
  "Book16",
  {},
  solid(
    "M4 19A1 1 0 0 0 4.96 20A3.3 3.3 0 0 0 7.5 22.25H19A1 1 0 0 0 20 21.25V5A3 3 0 0 0 17 2H7.5A3.5 3.5 0 0 0 4 5.5ZM18 5V15.5H7.5A2.4 2.4 0 0 0 6 16.22V5.5A1.5 1.5 0 0 1 7.5 4H17A1 1 0 0 1 18 5ZM18 17.5H7.68A1.5 1.5 0 0 0 7.68 20.25H18Z",
  ),
);
