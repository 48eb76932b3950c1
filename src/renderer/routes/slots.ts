import type { SlotTables } from "../router/compose";

/** What stands beside a screen: its sidebar, inspector and crumbs, chosen by the same path. */
export const slots: SlotTables = { sidebar: [], inspector: [], crumbs: [] };
