import { createIcon, line } from "../create-icon";

export const VoiceLow16 = createIcon("VoiceLow16", {}, line("M4 11.5v1M8 11v2M12 10v4M16 11v2M20 11.5v1"));
