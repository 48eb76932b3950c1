/*
 * One unbroken stroke makes two turns, of radius 4.5 and then 2.25.
 */
import { createIcon, line } from "../create-icon";

export const Paperclip16 = createIcon(
  "Paperclip16",
  { title: "Paperclip", sized: true },
  line("M19.07 11.29L12 18.36A4.5 4.5 0 0 1 5.64 12L13.06 4.58A2.25 2.25 0 0 1 16.24 7.76L9.53 14.47"),
);
