/** Rows that the list reads at a time. */
export const NOTIFICATIONS_PAGE = 30;
