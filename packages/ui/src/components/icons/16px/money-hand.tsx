/*
 * The open palm and fingers are one path, with two equal rings above them as coins.
 */
import { createIcon, line, ring } from "../create-icon";

export const MoneyHand16 = createIcon(
  "MoneyHand16",
  {},
  line(
    "M3 13H6a4 4 0 0 1 2 .6L9.8 14.5H12.5a1.65 1.65 0 0 1 0 3.3H9.5M13.9 15.7L18.5 13.6a1.65 1.65 0 0 1 1.6 2.85L14.5 20a4 4 0 0 1-2 .5H3",
  ),
  ring(9, 6.5, 2.5),
  ring(16.5, 6.5, 2.5),
);
