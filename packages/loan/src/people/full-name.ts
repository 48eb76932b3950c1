export interface NameParts {
  firstName?: string | undefined;
  middleName?: string | undefined;
  lastName?: string | undefined;
  suffixName?: string | undefined;
}

export function fullNameOf({ firstName, middleName, lastName, suffixName }: NameParts): string {
  return [firstName, middleName, lastName, suffixName].filter(Boolean).join(" ");
}
