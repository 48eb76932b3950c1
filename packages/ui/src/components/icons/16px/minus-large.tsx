/*
 * A single stroke 16 units long, 2 longer than the one in Minus16.
 */
import { createIcon, line } from "../create-icon";

export const MinusLarge = createIcon("MinusLarge", { title: "Minus large", sized: true }, line("M4 12h16"));
