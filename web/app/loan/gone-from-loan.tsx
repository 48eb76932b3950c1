import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "@velto/ui/components/empty";
import { Link } from "@/lib/navigation/link";
import { loanPath } from "./loan-path";

interface GoneFromLoanProps {
  loanKey: string;
  title: string;
  description: string;
}

/** In place of the page of a record that a colleague has removed meanwhile. */
export const GoneFromLoan = ({ loanKey, title, description }: GoneFromLoanProps) => (
  <Empty>
    <EmptyHeader>
      <EmptyTitle>{title}</EmptyTitle>
      <EmptyDescription>{description}</EmptyDescription>
    </EmptyHeader>
    <EmptyContent>
      <Button variant="outline" render={<Link href={loanPath(loanKey)} />}>
        Back to Summary
      </Button>
    </EmptyContent>
  </Empty>
);
