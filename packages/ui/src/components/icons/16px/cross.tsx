/*
 * Two 14-unit diagonals cross at the centre, (12, 12).
 */
import { createIcon, line } from "../create-icon";

export const Cross = createIcon("Cross", { sized: true }, line("M5 5l14 14M19 5L5 19"));
