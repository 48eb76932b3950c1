interface NamedPerson {
  fullName?: string | undefined;
  firstName?: string | undefined;
  lastName?: string | undefined;
}

/** A person's name on screen. Somebody without one is still a borrower; a full name that was emptied is none. */
export function personName({ fullName, firstName, lastName }: NamedPerson): string {
  const parts = [firstName, lastName].map((part) => part?.trim()).filter(Boolean);
  return (fullName?.trim() ?? parts.join(" ")) || "Borrower";
}
