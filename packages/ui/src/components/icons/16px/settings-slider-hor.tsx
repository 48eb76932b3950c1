import { createIcon, line } from "../create-icon";

export const SettingsSliderHorizontal16 = createIcon(
  "SettingsSliderHorizontal16",
  { open: ["fill", "viewBox"] },
  line(
    "M3.5 7h8.5M18 7h2.5M3.5 17H6M12 17h8.5M15 4.25a2.75 2.75 0 1 1 0 5.5 2.75 2.75 0 0 1 0-5.5ZM9 14.25a2.75 2.75 0 1 1 0 5.5 2.75 2.75 0 0 1 0-5.5Z",
  ),
);
