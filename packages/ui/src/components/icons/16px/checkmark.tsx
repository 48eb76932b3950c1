/*
 * One stroke drops to (9.5, 18), then rises along the longer arm.
 */
import { createIcon, line } from "../create-icon";

export const Checkmark = createIcon("Checkmark", { sized: true }, line("M4.5 13l5 5 10-12"));
