import { createIcon, line } from "../create-icon";

export const ArrowRight16 = createIcon("ArrowRight16", { sized: true }, line("M4 12h15M14 6l6 6-6 6"));
