/*
 * Mirrors ChevronLeft about x 12, which puts the tip at x 16.
 */
import { createIcon, line } from "../create-icon";

export const ChevronRight = createIcon("ChevronRight", { sized: true }, line("M9 5l7 7-7 7"));
