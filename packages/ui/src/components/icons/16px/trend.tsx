import { createIcon, line } from "../create-icon";

export const Trend16 = createIcon("Trend16", {}, line("M3.5 17l6-6 4 4L20 8M14.5 7.5h6v6"));
