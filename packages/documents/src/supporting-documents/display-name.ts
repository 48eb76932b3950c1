/** Month and day as people write them: "3/5". Dates without a time are never moved by a time zone. */
export function formatDisplayNameDate(value: string | number): string {
  const text = typeof value === "string" ? value.trim() : "";
  const written = /^\d{4}-(\d{1,2})-(\d{1,2})/.exec(text) ?? /^(\d{1,2})[/-](\d{1,2})/.exec(text);
  if (written) return `${Number(written[1])}/${Number(written[2])}`;
  const date = new Date(typeof value === "string" ? text : value);
  return Number.isNaN(date.getTime()) ? "" : `${date.getUTCMonth() + 1}/${date.getUTCDate()}`;
}

export function paystubDisplayName(fields: Readonly<Record<string, unknown>>): string | undefined {
  const { employer_name: name, pay_date: payDate } = fields;
  const employer = typeof name === "string" ? name.trim() : "";
  const date = typeof payDate === "string" || typeof payDate === "number" ? formatDisplayNameDate(payDate) : "";
  if (employer) return `${employer} - ${date || "Paystub"}`;
  return date ? `Paystub - ${date}` : undefined;
}
