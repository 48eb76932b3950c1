/*
 * The needle starts at the hub's edge, so the hub stays open.
 */
import { createIcon, line } from "../create-icon";

export const Gauge16 = createIcon(
  "Gauge16",
  {},
  line("M5.11 18.29A9 9 0 1 1 18.89 18.29M12 11.5a1.5 1.5 0 1 1 0 3 1.5 1.5 0 0 1 0-3ZM13.1 11.9L16 9"),
);
