/*
 * A compact right chevron, 4 units deep, with its tip at x 14.
 */
import { createIcon, line } from "../create-icon";

export const ChevronRightSmall16 = createIcon("ChevronRightSmall16", { sized: true }, line("M10 8l4 4-4 4"));
