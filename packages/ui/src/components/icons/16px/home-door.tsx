/*
 * Fills a house outline with its interior and door cut out. The interior winds like the outline,
 * so even-odd filling is what keeps it open.
 */
import { createIcon, solid } from "../create-icon";

export const HomeDoor16 = createIcon(
  "HomeDoor16",
  {},
  solid(
    "M3 10.7A4 4 0 0 1 4.6 7.5L9.59 3.7A4 4 0 0 1 14.4 3.7L19.41 7.5A4 4 0 0 1 21 10.7V17A4 4 0 0 1 17 21H7A4 4 0 0 1 3 17ZM17 19H15.5V15A2 2 0 0 0 13.5 13H10.5A2 2 0 0 0 8.5 15V19H7A2 2 0 0 1 5 17V10.7A1.9 1.9 0 0 1 5.8 9.1L10.81 5.3A2 2 0 0 1 13.2 5.3L18.19 9.1A1.9 1.9 0 0 1 19 10.7V17A2 2 0 0 1 17 19ZM10.5 15V19H13.5V15Z",
  ),
);
