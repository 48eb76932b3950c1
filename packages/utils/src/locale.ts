/** The program speaks one language; the system's would mix another one's dates and separators into it. */
export const LOCALE = "en-US";
