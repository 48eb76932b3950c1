/*
 * The receipt's torn lower edge is a zigzag, and a slash between two dots makes the percent sign.
 */
import { createIcon, line, dot } from "../create-icon";

export const ReceiptTax16 = createIcon(
  "ReceiptTax16",
  {},
  line(
    "M5.5 7a3 3 0 0 1 3-3h7a3 3 0 0 1 3 3v13.5l-2.17-1.5-2.16 1.5L12 19l-2.17 1.5L7.67 19 5.5 20.5ZM9.75 14.5l4.5-6",
  ),
  dot(9.4, 9, 1.4),
  dot(14.6, 14, 1.4),
);
