import { createIcon, line } from "../create-icon";

export const AddKeyframe16 = createIcon(
  "AddKeyframe16",
  {},
  line(
    "M9.88 4.12Q12 2 14.12 4.12L19.88 9.88Q22 12 19.88 14.12L14.12 19.88Q12 22 9.88 19.88L4.12 14.12Q2 12 4.12 9.88ZM12 9v6M9 12h6",
  ),
);
