/*
 * Pairs an up arrow at x 8 with a down arrow at x 16.
 */
import { createIcon, line } from "../create-icon";

export const ArrowsUpDown16 = createIcon("ArrowsUpDown16", {}, line("M8 20V5M4 8.5l4-4 4 4M16 4v15M12 15.5l4 4 4-4"));
