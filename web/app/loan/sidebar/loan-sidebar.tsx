import { ArrowLeft16 } from "@velto/ui/components/icons/16px/arrow-left";
import { SidebarContent, SidebarMenu } from "@velto/ui/components/sidebar";
import { type ReactNode, Suspense } from "react";
import { SidebarLink } from "@/app/frame/sidebars/sidebar-link";
import { TopBar } from "@/app/frame/top-bar/top-bar";
import { preloadable } from "@/lib/data/preloadable";
import { LoanSidebarNav, LoanSidebarNavContent } from "./loan-sidebar-nav";

interface LoanSidebarProps {
  loanKey?: string;
  /** Stands below "Summary". */
  children?: ReactNode;
}

/** The column beside a loan's pages. Without a loan it shows what is to come. */
export const LoanSidebar = preloadable(function LoanSidebar({ loanKey, children }: LoanSidebarProps) {
  return (
    <>
      <TopBar className="px-3">
        <SidebarMenu>
          <SidebarLink href="/my-loans" label="Go Back" icon={<ArrowLeft16 />} isActive={false} />
        </SidebarMenu>
      </TopBar>
      <SidebarContent className="pt-3">
        <Suspense fallback={<LoanSidebarNavContent loanKey={loanKey}>{children}</LoanSidebarNavContent>}>
          {loanKey === undefined ? (
            <LoanSidebarNavContent>{children}</LoanSidebarNavContent>
          ) : (
            <LoanSidebarNav loanKey={loanKey}>{children}</LoanSidebarNav>
          )}
        </Suspense>
      </SidebarContent>
    </>
  );
});
