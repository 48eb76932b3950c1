import { createIcon, line } from "../create-icon";

export const CloudSimpleUpload20 = createIcon(
  "CloudSimpleUpload20",
  { sized: true },
  line("M8 18.5H7A4.5 4.5 0 0 1 6.4 9.54 6 6 0 0 1 17.9 9.8 4.4 4.4 0 0 1 17 18.5H16M12 21v-9M8.5 15.5L12 12l3.5 3.5"),
);
