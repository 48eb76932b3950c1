/** Which documents of a loan are open, in the order of their tabs, and which one is looked at. */
export interface DocumentWorkspaceState {
  activeEntryId: string | null;
  openEntryIds: readonly string[];
}

export const NOTHING_OPEN: DocumentWorkspaceState = { activeEntryId: null, openEntryIds: [] };

/** Without doubled entries and those that are gone. */
export function sanitize(state: DocumentWorkspaceState, valid: ReadonlySet<string>): DocumentWorkspaceState {
  const openEntryIds = [...new Set(state.openEntryIds)].filter((id) => valid.has(id));
  const isActiveValid = state.activeEntryId !== null && valid.has(state.activeEntryId);
  return { openEntryIds, activeEntryId: isActiveValid ? state.activeEntryId : (openEntryIds.at(-1) ?? null) };
}

/** Shows an entry, in a tab of its own unless it has one. */
export const openEntry = ({ openEntryIds }: DocumentWorkspaceState, entryId: string): DocumentWorkspaceState => ({
  activeEntryId: entryId,
  openEntryIds: openEntryIds.includes(entryId) ? openEntryIds : [...openEntryIds, entryId],
});

/** The tab that takes the closed one's place is shown next. */
export function closeEntry(state: DocumentWorkspaceState, entryId: string): DocumentWorkspaceState {
  const at = state.openEntryIds.indexOf(entryId);
  const openEntryIds = state.openEntryIds.filter((id) => id !== entryId);
  if (state.activeEntryId !== entryId) return { ...state, openEntryIds };
  return { openEntryIds, activeEntryId: openEntryIds[at] ?? openEntryIds.at(-1) ?? null };
}
