import { createIcon, line } from "../create-icon";

export const SettingSliderThree16 = createIcon(
  "SettingSliderThree16",
  { sized: true },
  line(
    "M3.5 5H12M18 5h2.5M3.5 12H6M12 12h8.5M3.5 19H12M18 19h2.5M15 3a2 2 0 1 1 0 4 2 2 0 0 1 0-4ZM9 10a2 2 0 1 1 0 4 2 2 0 0 1 0-4ZM15 17a2 2 0 1 1 0 4 2 2 0 0 1 0-4Z",
  ),
);
