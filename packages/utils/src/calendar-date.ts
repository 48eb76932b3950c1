/** The UTC midnight of a YYYY-MM-DD date; NaN for anything else, 30 February included, which engines roll over. */
export function calendarTime(value: string): number {
  const time = /^\d{4}-\d{2}-\d{2}$/.test(value) ? Date.parse(`${value}T00:00:00Z`) : Number.NaN;
  return Number.isFinite(time) && new Date(time).toISOString().startsWith(value) ? time : Number.NaN;
}

export const isCalendarDate = (value: string): boolean => !Number.isNaN(calendarTime(value));
