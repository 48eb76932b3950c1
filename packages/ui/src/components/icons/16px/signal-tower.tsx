import { createIcon, line, ring } from "../create-icon";

export const SignalTower16 = createIcon(
  "SignalTower16",
  { title: "Signal Tower", sized: true },
  ring(12, 8, 1.75),
  line(
    "M11.5 9.75L8 20.5M12.5 9.75l3.5 10.75M9.7 16h4.6M16.83 3.65A6.5 6.5 0 0 1 16.83 12.35M7.17 12.35A6.5 6.5 0 0 1 7.17 3.65",
  ),
);
