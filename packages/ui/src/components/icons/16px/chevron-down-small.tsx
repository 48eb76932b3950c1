/*
 * A shallow downward chevron, 8 units wide and 4 deep, as one stroke.
 */
import { createIcon, line } from "../create-icon";

export const ChevronDownSmall = createIcon("ChevronDownSmall", { sized: true }, line("M8 10l4 4 4-4"));
