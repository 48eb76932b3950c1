import { createIcon, line } from "../create-icon";

export const VoiceThree16 = createIcon(
  "VoiceThree16",
  { title: "Voice three", sized: true },
  line("M2.5 12Q5 6 7.5 12 12-4 16.5 12 19 6 21.5 12 19 18 16.5 12 12 28 7.5 12 5 18 2.5 12Z"),
);
