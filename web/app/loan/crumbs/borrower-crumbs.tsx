import { api } from "@velto/backend/convex/_generated/api";
import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { BreadcrumbItem, BreadcrumbPage, BreadcrumbSeparator } from "@velto/ui/components/breadcrumb";
import { type ReactNode, Suspense } from "react";
import { PartBoundary } from "@/app/frame/part-boundary";
import { preloadable } from "@/lib/data/preloadable";
import { useFastQuery } from "@/lib/data/queries";
import { getInitials } from "@/lib/names/initials";
import { colorOfPerson } from "@/lib/names/member-color";

interface BorrowerCrumbsProps {
  params: { loanKey: string; borrowerId: string };
  children?: ReactNode;
}

/** On the page of a borrower who has been removed, the loan's own crumbs stay. */
const NOTHING = <></>;

/** Whose page is open, also on the pages of that person's employers. */
export const BorrowerCrumbsLayout = preloadable(function BorrowerCrumbsLayout({
  params: { loanKey, borrowerId },
  children,
}: BorrowerCrumbsProps) {
  return (
    <>
      <PartBoundary otherwise={NOTHING}>
        <Suspense>
          <BorrowerCrumb loanKey={loanKey} personId={borrowerId} />
        </Suspense>
      </PartBoundary>
      {children}
    </>
  );
});

function BorrowerCrumb(route: { loanKey: string; personId: string }) {
  const { _id, fullName, email, mobilePhone } = useFastQuery(api.loanPeople.get, route);
  const name = fullName || "Borrower";
  return (
    <>
      <BreadcrumbSeparator />
      <BreadcrumbItem className="min-w-0">
        <BreadcrumbPage className="flex min-w-0 items-center gap-1.5">
          <Avatar aria-hidden="true" color={colorOfPerson({ email, phone: mobilePhone, id: _id })} className="size-4">
            <AvatarFallback>{getInitials(name)}</AvatarFallback>
          </Avatar>
          <span className="truncate">{name}</span>
        </BreadcrumbPage>
      </BreadcrumbItem>
    </>
  );
}
