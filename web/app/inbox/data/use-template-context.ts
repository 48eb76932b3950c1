import { formatPhone } from "@velto/utils/phone";
import { api } from "@velto/backend/convex/_generated/api";
import { centsToDollars } from "@velto/utils/money";
import { useQuery } from "@/lib/data/queries";

/** The loan that a composer's texts are filled from. */
export function useSmsTemplateLoan({ loanKey, loanId }: { loanKey?: string; loanId?: string }) {
  const identifier = useQuery(api.loans.identifierForLoan, loanId ? { loanId } : "skip");
  const key = loanId ? identifier : loanKey;
  return useQuery(api.loans.workspace, key ? { loanKey: key } : "skip");
}

export const useMessagingContact = (contactId?: string) =>
  useQuery(api.contacts.getMessagingContact, contactId ? { contactId } : "skip");

export interface TemplateSource {
  loanKey?: string;
  loanId?: string;
  contactId?: string;
}

type Person = { mobilePhone?: string } | null | undefined;
const borrower = (person: Person) => person && { contact: { ...person, phone: formatPhone(person.mobilePhone) } };

/** Everything that a tag may name; null while there is nobody to name. */
export function useTemplateContext({ contactId, ...source }: TemplateSource) {
  const loan = useSmsTemplateLoan(source);
  const contact = useMessagingContact(contactId);
  const organization = useQuery(api.organizations.getMine, {});
  const context = () => {
    if (!loan) {
      return {
        organization,
        primaryBorrower: { contact: contact && { ...contact, phone: formatPhone(contact.phone) } },
      };
    }
    const { subjectProperty, activeScenario } = loan.loan;
    // Emptied amounts are stored as nothing.
    const cents = activeScenario?.baseLoanAmountCents || undefined;
    return {
      organization,
      activeLoanSetup: { loanAmount: centsToDollars(cents) },
      assignedLoanOfficer: loan.assignedLoanOfficer,
      leadProvider: loan.leadProvider,
      subjectProperty: subjectProperty && { ...subjectProperty, state: subjectProperty.state.toUpperCase() },
      primaryBorrower: borrower(loan.primaryPerson),
      secondaryBorrower: borrower(loan.secondaryPerson),
    };
  };
  return { hasLoan: Boolean(loan), hasContact: Boolean(contact), isReady: organization !== undefined, context };
}
