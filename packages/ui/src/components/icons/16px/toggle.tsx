import { createIcon } from "../create-icon";
import { SWITCH } from "../twin-shapes";

export const Toggle = createIcon("Toggle", { sized: true }, ...SWITCH);
