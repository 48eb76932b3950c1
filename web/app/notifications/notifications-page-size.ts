/** Rows per page of the list. */
export const NOTIFICATIONS_PAGE = 30;
