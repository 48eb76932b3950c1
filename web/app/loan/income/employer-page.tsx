import { api } from "@velto/backend/convex/_generated/api";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary, queryPreload } from "@/lib/data/preloads";
import { StillOnLoan } from "../borrower/still-on-loan";
import { EmployerPageClient } from "./employer-page-client";

interface EmployerPageProps {
  params: { loanKey: string; borrowerId: string; employerId: string };
}

export const EmployerPage = preloadable(function EmployerPage({ params }: EmployerPageProps) {
  const { loanKey, borrowerId: personId, employerId } = params;
  const route = { loanKey, personId, employmentId: employerId };
  return (
    <PreloadBoundary
      preloads={[
        queryPreload(api.loanPeople.get, { loanKey, personId }),
        queryPreload(api.loanEmployments.get, { loanKey, personId, id: employerId }),
        queryPreload(api.loanIncomeCalculations.getForEmployment, route),
      ]}
    >
      <StillOnLoan loanKey={loanKey} personId={personId}>
        <EmployerPageClient key={employerId} {...route} />
      </StillOnLoan>
    </PreloadBoundary>
  );
});
