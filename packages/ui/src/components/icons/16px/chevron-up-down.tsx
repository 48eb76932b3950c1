/*
 * Two chevrons point apart, with tips at y 4.5 and y 19.5.
 */
import { createIcon, line } from "../create-icon";

export const ChevronUpDown = createIcon("ChevronUpDown", { sized: true }, line("M8 8.5l4-4 4 4M8 15.5l4 4 4-4"));
