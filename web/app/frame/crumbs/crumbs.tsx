import {
  BreadcrumbItem,
  BreadcrumbLink,
  Breadcrumb,
  BreadcrumbList,
  BreadcrumbPage,
  BreadcrumbSeparator,
} from "@velto/ui/components/breadcrumb";
import { titleWords } from "@velto/utils/title";
import { Fragment } from "react";
import { Link } from "@/lib/navigation/link";
import { usePathname } from "@/lib/navigation/router-context";
import { useRights } from "@/lib/rights/use-rights";

/** "LAK-001" is a name, not words. */
const LOAN_KEY = /^[A-Z\d]+-\d+$/;

/** Names that can't be told from their address. */
const NAMES: Record<string, string> = {
  "pre-approval-letter": "Pre-Approval Letter",
  "rules-of-engagement": "Rules of Engagement",
};

/** What only groups others has no page of its own. */
export const WITHOUT_PAGE: ReadonlySet<string> = new Set(["/loans", "/teams"]);

const crumbText = (segment: string): string =>
  LOAN_KEY.test(segment) ? segment : (NAMES[segment] ?? titleWords(segment.replaceAll("-", "_")));

/** The trail that the path itself tells; `page` names a record whose address holds no words. */
export function Crumbs({ page }: { page?: string }) {
  const segments = usePathname().split("/").filter(Boolean);
  return (
    <Breadcrumb>
      <BreadcrumbList>
        {segments.map((segment, index) => {
          const href = `/${segments.slice(0, index + 1).join("/")}`;
          const text = crumbText(segment);
          return (
            // Crumbs that stay keep their place, so that only the new ones appear.
            <Fragment key={href}>
              {index > 0 && <BreadcrumbSeparator />}
              <BreadcrumbItem>
                <Crumb href={href} page={index === segments.length - 1 ? (page ?? text) : undefined}>
                  {text}
                </Crumb>
              </BreadcrumbItem>
            </Fragment>
          );
        })}
      </BreadcrumbList>
    </Breadcrumb>
  );
}

function Crumb({ href, page, children }: { href: string; page: string | undefined; children: string }) {
  const { mayAdminister } = useRights();
  if (page !== undefined) return <BreadcrumbPage>{page}</BreadcrumbPage>;
  // Everybody saves views there, but its lists are the administrators'.
  const isOpen = mayAdminister || !href.startsWith("/workspace");
  if (!isOpen || WITHOUT_PAGE.has(href)) return children;
  return <BreadcrumbLink render={<Link href={href} />}>{children}</BreadcrumbLink>;
}
