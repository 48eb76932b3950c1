import { api } from "@velto/backend/convex/_generated/api";
import { type ReactNode, Suspense } from "react";
import { LoansListSkeleton } from "@/app/pipeline/list/loans-list-skeleton";
import { useFastQuery } from "@/lib/data/queries";
import { Unavailable } from "@/app/pipeline/views/unavailable";

interface TeamAccessProps {
  teamIdentifier: string;
  children?: ReactNode;
}

/** Tells members apart from an empty list that they can't see a team's loans, or that there is no such team. */
export function TeamAccess(props: TeamAccessProps) {
  return (
    <Suspense fallback={<LoansListSkeleton />}>
      <TeamAccessContent {...props} />
    </Suspense>
  );
}

const MANAGING_ROLES: readonly string[] = ["org:owner", "org:admin", "org:manager"];

function TeamAccessContent({ teamIdentifier, children }: TeamAccessProps) {
  const { role } = useFastQuery(api.organizationMemberships.getSelf, {});
  const own = useFastQuery(api.teams.getMine, {});
  const all = useFastQuery(api.teams.listForOrg, {});
  const teams = MANAGING_ROLES.includes(role) ? all : own;
  if (teams.some(({ identifier }) => identifier === teamIdentifier)) return children;
  return (
    <Unavailable title="Team Unavailable" href="/my-loans">
      You can't see the loans of a team with the key “{teamIdentifier}”.
    </Unavailable>
  );
}
