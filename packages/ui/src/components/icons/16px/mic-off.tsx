/*
 * Parts of the microphone and stand are omitted so the slash reads clearly across them.
 */
import { createIcon, line } from "../create-icon";

export const MicOff16 = createIcon(
  "MicOff16",
  { sized: true },
  line(
    "M15 9V6a3 3 0 0 0-5.8-1M9 9v2a3 3 0 0 0 4.3 2.7M5.5 11.5a6.5 6.5 0 0 0 10.5 5M18.5 11.5a6.4 6.4 0 0 1-.3 2M12 18v3M4 4l16 16",
  ),
);
