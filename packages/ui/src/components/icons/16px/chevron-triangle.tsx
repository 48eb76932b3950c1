/*
 * Fills a downward triangle whose corners are rounded by quadratic curves.
 */
import { createIcon, solid } from "../create-icon";

export const ChevronTriangle16 = createIcon(
  "ChevronTriangle16",
  {},
  solid("M7.49 10.26Q6.5 9 8.1 9L15.9 9Q17.5 9 16.51 10.26L12.99 14.74Q12 16 11.01 14.74Z"),
);
