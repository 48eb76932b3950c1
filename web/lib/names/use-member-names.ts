import { createContext, useContext } from "react";

/** User names by membership, if the member has chosen to see them. */
export const UsernamesContext = createContext<ReadonlyMap<string, string>>(new Map());

/**
 * How members are called on screen: `nameOf(membershipId, fullName)`. The member chooses between full names and user
 * names; colleagues without a user name keep their full name.
 */
export function useMemberNames(): (membershipId: string | undefined, fullName: string) => string {
  const usernames = useContext(UsernamesContext);
  return (membershipId, fullName) => (membershipId && usernames.get(membershipId)) || fullName;
}
