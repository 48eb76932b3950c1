/** How a member is called on screen. */
export function memberName({
  fullName,
  user,
}: {
  fullName?: string;
  user: { firstName: string; lastName: string };
}): string {
  return fullName || `${user.firstName} ${user.lastName}`.trim();
}
