import { Button } from "@velto/ui/components/button";
import { Empty, EmptyContent, EmptyDescription, EmptyHeader, EmptyTitle } from "@velto/ui/components/empty";
import type { ReactNode } from "react";
import { Link } from "@/lib/navigation/link";

interface UnavailableProps {
  title: string;
  /** The list to go on with. */
  href: string;
  children?: ReactNode;
}

/** Stands where an address names something that the member can't open. */
export function Unavailable({ title, href, children }: UnavailableProps) {
  return (
    <Empty>
      <EmptyHeader>
        <EmptyTitle>{title}</EmptyTitle>
        {children && <EmptyDescription>{children}</EmptyDescription>}
      </EmptyHeader>
      <EmptyContent>
        <Button variant="outline" render={<Link href={href} />}>
          Open Loans
        </Button>
      </EmptyContent>
    </Empty>
  );
}
