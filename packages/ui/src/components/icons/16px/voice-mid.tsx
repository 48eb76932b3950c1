import { createIcon, line } from "../create-icon";

export const VoiceMid16 = createIcon("VoiceMid16", {}, line("M4 11v2M8 9v6M12 7v10M16 9v6M20 11v2"));
