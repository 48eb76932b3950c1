/*
 * The bolt is the same after a half turn about (12, 12), so edits must be paired.
 */
import { createIcon, line } from "../create-icon";

export const Lightning16 = createIcon(
  "Lightning16",
  { sized: true },
  line(
    "M13.4 3.2Q13.5 2 12.77 2.95L5.23 12.85Q4.5 13.8 5.7 13.8L10 13.8Q11.2 13.8 11.1 15L10.6 20.8Q10.5 22 11.23 21.05L18.77 11.15Q19.5 10.2 18.3 10.2L14 10.2Q12.8 10.2 12.9 9Z",
  ),
);
