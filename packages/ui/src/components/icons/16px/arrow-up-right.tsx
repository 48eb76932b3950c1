/*
 * The diagonal shaft stops half a unit short of the arrowhead's corner.
 */
import { createIcon, line } from "../create-icon";

export const ArrowUpRight16 = createIcon("ArrowUpRight16", { sized: true }, line("M6 18L17.5 6.5M8.5 6H18v9.5"));
