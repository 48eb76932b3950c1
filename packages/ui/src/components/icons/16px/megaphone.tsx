/*
 * A closed horn carries an open handle below and a sound stroke in front.
 */
import { createIcon, line } from "../create-icon";

export const Megaphone16 = createIcon(
  "Megaphone16",
  {},
  line("M18 4v15L9 15.5H6.5a3.75 3.75 0 0 1 0-7.5H9ZM8 15.5l1.2 4.5H12l-1-3.7M21.25 10v3"),
);
