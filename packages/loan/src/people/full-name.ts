export interface NameParts {
  firstName?: string | undefined;
  middleName?: string | undefined;
  lastName?: string | undefined;
  suffixName?: string | undefined;
}

export function fullNameOf({ firstName, middleName, lastName, suffixName }: NameParts): string {
  const parts = [firstName, middleName, lastName, suffixName].map((part) => part?.trim());
  return parts.filter(Boolean).join(" ");
}
