import type { Icon } from "@velto/ui/components/icons/create-icon";
import { SMALL_ICONS } from "./small-icons";

/** The icon that a team has chosen; undefined if its name is unknown. */
export const getSmallIcon = (title: string): Icon | undefined => SMALL_ICONS[title];
