import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { EmailOne16 } from "@velto/ui/components/icons/16px/email-one";
import {
  MenuGroup,
  MenuGroupLabel,
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { TipTrigger } from "@velto/ui/components/tip";
import { useFastQuery } from "@/lib/data/queries";
import { followLink } from "@/lib/navigation/location";
import { loanActionsTooltipHandle } from "../entry/loan-actions-tooltip-handle";
import { getContactName } from "./contact-name";
import { mailLink } from "@/lib/navigation/mail-link";

const BUTTON = <Button variant="outline" size="icon-sm" />;

/** Begins an e-mail to one of the borrowers in the system's mail program. */
export function LoanEmailButton({ loanKey }: { loanKey: string }) {
  const { loan, primaryPerson, secondaryPerson } = useFastQuery(api.loans.workspace, { loanKey });
  const recipients = [primaryPerson, secondaryPerson].flatMap((person) =>
    person?.email ? [{ id: person._id, email: person.email, name: getContactName(person) }] : [],
  );
  const write = (email: string) => followLink(mailLink(email, loan.subjectProperty?.streetAddress ?? ""));

  const [only, other] = recipients;
  if (!only)
    return (
      <Button variant="outline" size="icon-sm" disabled aria-label="Email borrower">
        <EmailOne16 />
      </Button>
    );
  if (!other)
    return (
      <TipTrigger
        handle={loanActionsTooltipHandle}
        payload={`Send an email to ${only.name}`}
        aria-label={`Email ${only.name}`}
        onClick={() => write(only.email)}
        render={BUTTON}
      >
        <EmailOne16 />
      </TipTrigger>
    );
  return (
    <MenuRoot>
      <TipTrigger
        handle={loanActionsTooltipHandle}
        payload="Send an email"
        render={<MenuTrigger aria-label="Choose borrower to email" render={BUTTON} />}
      >
        <EmailOne16 />
      </TipTrigger>
      <MenuPortal>
        <MenuPositioner align="end">
          <MenuPopup className="min-w-48">
            <MenuGroup>
              <MenuGroupLabel>Email Borrower</MenuGroupLabel>
              {recipients.map(({ id, email, name }) => (
                <MenuItem key={id} onClick={() => write(email)}>
                  <MenuLabel>{name}</MenuLabel>
                </MenuItem>
              ))}
            </MenuGroup>
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}
