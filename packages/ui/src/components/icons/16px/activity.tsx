import { createIcon, line } from "../create-icon";

export const Activity16 = createIcon("Activity16", { sized: true }, line("M3 12h3.5L10 4l4 16 3.5-8H21"));
