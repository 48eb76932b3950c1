/*
 * Two 14-unit strokes cross at (12, 12), the centre.
 */
import { createIcon, line } from "../create-icon";

export const Plus = createIcon("Plus", { sized: true }, line("M12 5v14M5 12h14"));
