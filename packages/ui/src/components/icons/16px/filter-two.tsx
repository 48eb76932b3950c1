/*
 * Three strokes, 16, 10 and 4 units wide, are all centred on x 12.
 */
import { createIcon, line } from "../create-icon";

export const FilterTwo16 = createIcon("FilterTwo16", { sized: true }, line("M4 7h16M7 12h10M10 17h4"));
