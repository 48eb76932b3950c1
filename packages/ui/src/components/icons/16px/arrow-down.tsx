import { createIcon, line } from "../create-icon";

export const ArrowDown16 = createIcon("ArrowDown16", { sized: true }, line("M12 4v15M6 14l6 6 6-6"));
