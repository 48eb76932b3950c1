import { createIcon, line } from "../create-icon";

export const VoiceHigh16 = createIcon("VoiceHigh16", {}, line("M4 9v6M8 5.5v13M12 3v18M16 5.5v13M20 9v6"));
