import { createIcon, line } from "../create-icon";

export const TargetTwo = createIcon(
  "TargetTwo",
  {},
  line("M12 4.5a7.5 7.5 0 1 1 0 15 7.5 7.5 0 0 1 0-15ZM12 2v5M12 17v5M2 12h5M17 12h5"),
);
