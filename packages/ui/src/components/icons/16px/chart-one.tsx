/*
 * A board hangs from a wider top rail, with three bars and splayed legs.
 */
import { createIcon, line } from "../create-icon";

export const ChartOne16 = createIcon(
  "ChartOne16",
  {},
  line("M3 4h18M5 4v9a3 3 0 0 0 3 3h8a3 3 0 0 0 3-3V4M10 16l-2 4.5M14 16l2 4.5M9 12v-1.5M12 12V8M15 12V9.5"),
);
