/*
 * The tip sits at x 8, with arms spanning 14 units vertically.
 */
import { createIcon, line } from "../create-icon";

export const ChevronLeft = createIcon("ChevronLeft", { sized: true }, line("M15 5l-7 7 7 7"));
