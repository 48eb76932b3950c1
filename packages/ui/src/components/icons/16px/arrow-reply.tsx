import { createIcon, line } from "../create-icon";

export const ArrowReply16 = createIcon("ArrowReply16", {}, line("M9.5 4.5L3.5 10l6 5.5M4 10h7.5c5.5 0 8.5 3.5 9 9.5"));
