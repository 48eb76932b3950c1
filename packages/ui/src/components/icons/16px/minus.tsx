/*
 * A single 14-unit stroke, matching the horizontal arm of Plus.
 */
import { createIcon, line } from "../create-icon";

export const Minus16 = createIcon("Minus16", {}, line("M5 12h14"));
