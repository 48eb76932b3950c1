import { createIcon, line } from "../create-icon";

export const Underline16 = createIcon("Underline16", {}, line("M7 4v7a5 5 0 0 0 10 0V4M5 20h14"));
