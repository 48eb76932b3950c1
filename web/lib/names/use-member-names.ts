import { createContext, useContext } from "react";

/** User names by membership, while the reader wants to see them. */
export const UsernamesContext = createContext<ReadonlyMap<string, string>>(new Map());

/**
 * How members are called on screen: `nameOf(membershipId, fullName)`. The reader chooses between full names and user
 * names; whoever has none of these keeps the full name.
 */
export function useMemberNames(): (membershipId: string | undefined, fullName: string) => string {
  const usernames = useContext(UsernamesContext);
  return (membershipId, fullName) => (membershipId && usernames.get(membershipId)) || fullName;
}
