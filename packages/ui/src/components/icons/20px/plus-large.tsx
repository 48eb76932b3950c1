import { createIcon, line } from "../create-icon";

export const PlusLarge = createIcon("PlusLarge", {}, line("M12 4v16M4 12h16"));
