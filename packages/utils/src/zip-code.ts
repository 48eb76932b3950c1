const ZIP_CODE = /^([0-9]{5})(?:[- ]?([0-9]{4}))?$/;

/** The digits alone of a ZIP code or ZIP+4; any other text trimmed. ZIP codes are texts: leading zeroes count. */
export function normalizeZipCode(value: string): string {
  const trimmed = value.trim();
  const [, zip, plusFour = ""] = ZIP_CODE.exec(trimmed) ?? [];
  return zip === undefined ? trimmed : zip + plusFour;
}

/** As people write it: a ZIP+4 with its hyphen. */
export function formatZipCode(value: string): string {
  const normalized = normalizeZipCode(value);
  return /^[0-9]{9}$/.test(normalized) ? `${normalized.slice(0, 5)}-${normalized.slice(5)}` : normalized;
}

/** The five-digit code, or the empty text when there is none. */
export function zipCode5(value: string): string {
  const normalized = normalizeZipCode(value);
  return ZIP_CODE.test(normalized) ? normalized.slice(0, 5) : "";
}
