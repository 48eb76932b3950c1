import { dot, line } from "./create-icon";

// Drawings that two glyphs share: they differ in name and size only.

export const CIRCLE = line("M12 3a9 9 0 1 1 0 18 9 9 0 0 1 0-18Z");

export const SWITCH = [
  line("M8.5 5h7a7 7 0 0 1 7 7v0a7 7 0 0 1-7 7h-7a7 7 0 0 1-7-7v0a7 7 0 0 1 7-7Z"),
  dot(8.5, 12, 4),
] as const;
