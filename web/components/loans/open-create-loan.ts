/** Opens the wizard for a new loan. Where there is none, no button for it is shown. */
export const openCreateLoan = undefined as (() => void) | undefined;
