/*
 * Three equal horizontal strokes sit 5.5 units apart, centred on y 12.
 */
import { createIcon, line } from "../create-icon";

export const BarsThree = createIcon("BarsThree", { sized: true }, line("M4 6.5h16M4 12h16M4 17.5h16"));
