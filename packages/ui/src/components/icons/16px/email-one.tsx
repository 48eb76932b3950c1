/*
 * Fills an envelope with its flap and body cut out. The body cut-out winds like the outline, so it
 * needs even-odd filling to stay open.
 */
import { createIcon, solid } from "../create-icon";

export const EmailOne16 = createIcon(
  "EmailOne16",
  { title: "Email", sized: true },
  solid(
    "M17 4H7A4 4 0 0 0 3 8V16A4 4 0 0 0 7 20H17A4 4 0 0 0 21 16V8A4 4 0 0 0 17 4ZM5.59 6.59A1.95 1.95 0 0 1 7 6H17A1.85 1.85 0 0 1 18.94 7.67L13 11.67A1.8 1.8 0 0 1 11.01 11.67L5.06 7.67Q5.04 7.66 5.03 7.65A1.9 1.9 0 0 1 5.59 6.59ZM5 10.04V16A2 2 0 0 0 7 18H17A2 2 0 0 0 19 16V10.04L14.1 13.33A3.8 3.8 0 0 1 9.89 13.33Z",
  ),
);
