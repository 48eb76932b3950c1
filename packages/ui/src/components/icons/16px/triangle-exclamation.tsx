import { createIcon, line } from "../create-icon";

export const TriangleExclamation = createIcon(
  "TriangleExclamation",
  { sized: true },
  line("M10.69 4.44Q12 2.2 13.31 4.44L21.09 17.76Q22.4 20 19.8 20L4.2 20Q1.6 20 2.91 17.76ZM12 9.5v3.5M12 16.5h.01", {
    strokeLinejoin: "miter",
  }),
);
