import { createIcon } from "../create-icon";
import { SWITCH } from "../twin-shapes";

export const IconToggleNice = createIcon("IconToggleNice", {}, ...SWITCH);
