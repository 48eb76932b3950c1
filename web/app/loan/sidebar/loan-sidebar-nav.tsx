import { api } from "@velto/backend/convex/_generated/api";
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { CircleInfo16 } from "@velto/ui/components/icons/16px/circle-info";
import { FolderOpen16 } from "@velto/ui/components/icons/16px/folder-open";
import { HomeDoor16 } from "@velto/ui/components/icons/16px/home-door";
import { MathBasic16 } from "@velto/ui/components/icons/16px/math-basic";
import { MoneyHand16 } from "@velto/ui/components/icons/16px/money-hand";
import { PageCheck16 } from "@velto/ui/components/icons/16px/page-check";
import { ReceiptTax16 } from "@velto/ui/components/icons/16px/receipt-tax";
import { SidebarMenuButton, SidebarMenuItem } from "@velto/ui/components/sidebar";
import { Landmark, PiggyBank } from "lucide-react";
import { type ReactNode, Suspense } from "react";
import { SidebarLink } from "@/app/frame/sidebars/sidebar-link";
import { SidebarSection } from "@/app/frame/sidebars/sidebar-section";
import { loanPath } from "@/app/loan/loan-path";
import { useFastQuery } from "@/lib/data/queries";
import { usePathname } from "@/lib/navigation/router-context";

interface LoanSidebarItemProps {
  /** Without a target the entry is there, but can't be used yet. */
  href?: string;
  label: string;
  icon: ReactNode;
  pathname?: string;
}

function LoanSidebarItem({ href, label, icon, pathname }: LoanSidebarItemProps) {
  if (href !== undefined) return <SidebarLink href={href} label={label} icon={icon} isActive={pathname === href} />;
  return (
    <SidebarMenuItem>
      <SidebarMenuButton disabled>
        {icon}
        <span>{label}</span>
      </SidebarMenuButton>
    </SidebarMenuItem>
  );
}

const TERMS = { label: "Terms", icon: <MathBasic16 /> };

/** Leads to the active scenario, or to the page where the first scenario is made. */
function LoanSidebarTermsItem({ loanKey, pathname }: { loanKey: string; pathname?: string }) {
  const { activeScenario } = useFastQuery(api.loans.getWithRelations, { loanKey });
  const href = loanPath(loanKey, "terms", activeScenario?._id ?? "provisional");
  return <LoanSidebarItem {...TERMS} href={href} pathname={pathname} />;
}

interface LoanSidebarNavContentProps {
  loanKey?: string | undefined;
  pathname?: string;
  /** Stands below "Summary". */
  children?: ReactNode;
}

export function LoanSidebarNavContent({ loanKey, pathname, children }: LoanSidebarNavContentProps) {
  const to = (...page: string[]) => ({
    pathname,
    ...(loanKey !== undefined && { href: loanPath(loanKey, ...page) }),
  });
  return (
    <>
      <SidebarSection label="Applicant">
        <LoanSidebarItem label="Summary" icon={<CircleInfo16 />} {...to()} />
        {children}
        <LoanSidebarItem label="Credit" icon={<PageCheck16 />} {...to("credit")} />
        <LoanSidebarItem label="Real Estate" icon={<HomeDoor16 />} {...to("real-estate")} />
        <LoanSidebarItem label="Assets" icon={<PiggyBank />} {...to("assets")} />
        <LoanSidebarItem label="Liabilities" icon={<MoneyHand16 />} {...to("liabilities")} />
      </SidebarSection>
      <SidebarSection label="Loan">
        {loanKey === undefined ? (
          <LoanSidebarItem {...TERMS} />
        ) : (
          <Suspense fallback={<LoanSidebarItem {...TERMS} />}>
            <LoanSidebarTermsItem loanKey={loanKey} pathname={pathname} />
          </Suspense>
        )}
        <LoanSidebarItem label="Costs" icon={<ReceiptTax16 />} {...to("closing-costs")} />
        <LoanSidebarItem label="Escrow" icon={<Landmark />} {...to("escrow")} />
      </SidebarSection>
      <SidebarSection label="Decision">
        <LoanSidebarItem label="Findings" icon={<Checkmark />} {...to("findings")} />
      </SidebarSection>
      <SidebarSection label="Documents">
        <LoanSidebarItem label="Documents" icon={<FolderOpen16 />} {...to("documents")} />
      </SidebarSection>
    </>
  );
}

export function LoanSidebarNav(props: { loanKey: string; children?: ReactNode }) {
  return <LoanSidebarNavContent {...props} pathname={usePathname()} />;
}
