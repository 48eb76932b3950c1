interface LoanContact {
  fullName?: string | undefined;
  firstName?: string | undefined;
  lastName?: string | undefined;
  email?: string | undefined;
}

/** Whom a message goes to. A full name that was emptied is one too. */
export function getContactName({ fullName, firstName, lastName, email }: LoanContact): string {
  const name = fullName ?? `${firstName ?? ""} ${lastName ?? ""}`.trim();
  return name || email || "Borrower";
}
