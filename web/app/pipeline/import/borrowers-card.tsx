import type { Mismo34Loan } from "@velto/mismo/mismo-34-loan";
import { Tabs, TabsList, TabsPanel, TabsTab } from "@velto/ui/components/tabs";
import { formatPhone } from "@/components/form/phone-text";
import { type Fact, Facts, FactsSection } from "./facts";
import { capitalize, formatAddress, formatDate, formatType, formatUsd, maskSsn } from "./loan-file-texts";
import { PreviewCard } from "./preview-card";

type Borrower = Mismo34Loan["borrowers"][number];

export function BorrowersCard({ borrowers }: Pick<Mismo34Loan, "borrowers">) {
  return (
    <PreviewCard title="Borrowers">
      {borrowers.length === 0 ? (
        <p className="text-muted-foreground">No borrowers in this file.</p>
      ) : (
        <Tabs defaultValue={0} className="gap-4">
          <TabsList
            variant="underline"
            className="w-full overflow-x-auto overflow-y-hidden border-b [scrollbar-width:none]"
          >
            {borrowers.map(({ contact }, index) => (
              <TabsTab key={index} value={index} className="flex-none">
                {contact.fullName || `Borrower ${index + 1}`}
              </TabsTab>
            ))}
          </TabsList>
          {borrowers.map((borrower, index) => (
            <TabsPanel key={index} value={index}>
              <BorrowerFacts borrower={borrower} />
            </TabsPanel>
          ))}
        </Tabs>
      )}
    </PreviewCard>
  );
}

function BorrowerFacts({ borrower }: { borrower: Borrower }) {
  const { contact, incomes, employers, residences } = borrower;
  return (
    <>
      <div className="pb-4">
        <Facts
          facts={[
            ["Name", contact.fullName],
            ["Email", contact.email],
            ["Phone", contact.phone && formatPhone(contact.phone)],
            ["Date of Birth", formatDate(contact.dateOfBirth)],
            ["SSN", maskSsn(contact.ssn)],
            ["Marital Status", capitalize(borrower.maritalStatus)],
            ["Dependents", borrower.dependentsCount?.toString()],
          ]}
        />
      </div>
      <FactsSection
        title="Income"
        empty="No income in this file."
        count={incomes.length}
        groups={() => [
          incomes.map(({ incomeType, monthlyTotalAmount }): Fact => {
            const amount = formatUsd(monthlyTotalAmount);
            return [formatType(incomeType) ?? "Income", amount && `${amount} / mo`];
          }),
        ]}
      />
      <FactsSection
        title="Employment"
        empty="No employment in this file."
        count={employers.length}
        groups={() =>
          employers.map(({ fullName, positionDescription, status, startDate }) => [
            ["Employer", fullName],
            ["Position", positionDescription],
            ["Status", status],
            ["Start Date", formatDate(startDate)],
          ])
        }
      />
      {residences.length > 0 && (
        <FactsSection
          title="Residences"
          count={residences.length}
          groups={() => [
            residences.map((residence): Fact => [residence.residencyType ?? "Residence", formatAddress(residence)]),
          ]}
        />
      )}
    </>
  );
}
