/*
 * The stem slants 4 units sideways over its 14-unit height, between two bars.
 */
import { createIcon, line } from "../create-icon";

export const Italic16 = createIcon("Italic16", {}, line("M10 5h7.5M6.5 19H14M14 5l-4 14"));
