import { createIcon, line } from "../create-icon";

export const BarChart20 = createIcon("BarChart20", { sized: true }, line("M5 20v-6M12 20V4M19 20V9.5"));
