import { api } from "@velto/backend/convex/_generated/api";
import { type ReactNode, Suspense } from "react";
import { LoansListSkeleton } from "@/app/pipeline/list/loans-list-skeleton";
import { useFastQuery } from "@/lib/data/queries";
import { useRights } from "@/lib/rights/use-rights";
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

function TeamAccessContent({ teamIdentifier, children }: TeamAccessProps) {
  const { maySeeEveryTeam } = useRights();
  const own = useFastQuery(api.teams.getMine, {});
  const all = useFastQuery(api.teams.listForOrg, {});
  const teams = maySeeEveryTeam ? all : own;
  if (teams.some(({ identifier }) => identifier === teamIdentifier)) return children;
  return (
    <Unavailable title="Team Unavailable" href="/my-loans">
      You can't see the loans of a team with the key “{teamIdentifier}”.
    </Unavailable>
  );
}
