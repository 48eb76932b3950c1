import { createIcon, line } from "../create-icon";

export const ArrowLeft16 = createIcon("ArrowLeft16", { sized: true }, line("M20 12H5M10 6l-6 6 6 6"));
