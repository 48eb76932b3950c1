import { createIcon, line } from "../create-icon";

export const ArrowDownLeft16 = createIcon("ArrowDownLeft16", { sized: true }, line("M18 6L6.5 17.5M15.5 18H6V8.5"));
