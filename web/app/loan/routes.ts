import { crumbs, inspector, main, sidebar } from "@/app/frame/levels";
import { type Entry, type FeatureRoutes, type Level, type Screen, screen } from "@/lib/navigation/routes";

const loan: Level = {
  component: screen(() => import("./layout/loan-layout"), "LoanLayout"),
  loading: screen(() => import("./overview/loan-overview-skeleton"), "LoanOverviewSkeleton"),
};
const loanSidebar: Level = {
  component: screen(() => import("./sidebar/loan-sidebar-layout"), "LoanSidebarLayout"),
};

const documentsSidebar: Level = {
  component: screen(() => import("./documents/sidebar/documents-sidebar-layout"), "DocumentsSidebarLayout"),
};

const skeletons = () => import("./finances/finances-skeleton");
const borrowerLoading: Level = {
  loading: screen(() => import("./borrower/borrower-loading"), "BorrowerLoading"),
};

const termsPage = () => import("./terms/terms-page");

/** A page of the loan: "credit" stands at /loans/LAK-030/credit. */
const page = (path: string, component: Screen, ...layouts: Level[]): Entry => ({
  path: `/loans/:loanKey${path && `/${path}`}`,
  component,
  layouts: [main, loan, ...layouts],
});

const inspectorColumn: Level = {
  component: screen(() => import("./layout/loan-inspector-layout"), "LoanInspectorLayout"),
};
/** What stands beside a page of the loan. */
const beside = (path: string, component: Screen): Entry =>
  inspector(`/loans/:loanKey/${path}`, component, inspectorColumn);

const crumbPages = () => import("./crumbs/loan-crumbs");
const loanTrail: Level = { component: screen(crumbPages, "LoanCrumbsLayout") };
const borrowerCrumb: Level = {
  component: screen(() => import("./crumbs/borrower-crumbs"), "BorrowerCrumbsLayout"),
};

export const loanRoutes: FeatureRoutes = {
  pages: [
    page(
      "",
      screen(() => import("./overview/loan-page"), "LoanPage"),
    ),
    {
      ...page(
        "assets",
        screen(() => import("./assets/assets-page"), "AssetsPage"),
        { loading: screen(skeletons, "AssetsLoading") },
      ),
      selectionKey: "assetId",
    },
    page(
      "borrowers/:borrowerId",
      screen(() => import("./borrower/borrower-page"), "BorrowerPage"),
      borrowerLoading,
    ),
    page(
      "borrowers/:borrowerId/employer/:employerId",
      screen(() => import("./income/employer-page"), "EmployerPage"),
      borrowerLoading,
    ),
    {
      ...page(
        "closing-costs",
        screen(() => import("./closing-costs/closing-costs-page"), "ClosingCostsPage"),
        {
          component: screen(() => import("./closing-costs/closing-costs-page"), "ClosingCostsLayout"),
          loading: screen(() => import("./closing-costs/closing-costs-page"), "ClosingCostsLoading"),
        },
      ),
      selectionKey: "costsSummary",
    },
    page(
      "credit",
      screen(() => import("./credit/credit-page"), "CreditPage"),
      { loading: screen(skeletons, "CreditLoading") },
    ),
    page(
      "credit/:creditRequestId",
      screen(() => import("./credit/credit-page"), "CreditRequestPage"),
      { loading: screen(skeletons, "CreditLoading") },
    ),
    page(
      "documents",
      screen(() => import("./documents/documents-page"), "DocumentsPage"),
      { loading: screen(() => import("./documents/documents-loading"), "DocumentsLoading") },
    ),
    page(
      "escrow",
      screen(() => import("./escrow/escrow-page"), "EscrowPage"),
      { component: screen(() => import("./escrow/escrow-page"), "EscrowLayout") },
    ),
    {
      ...page(
        "findings",
        screen(() => import("./findings/findings-page"), "FindingsPage"),
        { loading: screen(skeletons, "FindingsLoading") },
      ),
      selectionKey: "findingId",
    },
    {
      ...page(
        "liabilities",
        screen(() => import("./liabilities/liabilities-page"), "LiabilitiesPage"),
        { loading: screen(skeletons, "LiabilitiesLoading") },
      ),
      selectionKey: "debtId",
    },
    {
      ...page(
        "real-estate",
        screen(() => import("./real-estate/real-estate-page"), "RealEstatePage"),
        { loading: screen(skeletons, "RealEstateLoading") },
      ),
      selectionKey: "propertyId",
    },
    page(
      "terms/:loanSetupId",
      screen(termsPage, "LoanSetupTermsPage"),
      { component: screen(termsPage, "TermsLayout") },
      { loading: screen(termsPage, "LoanSetupTermsPageLoading") },
    ),
  ],
  inspector: [
    beside(
      "assets",
      screen(() => import("./assets/asset-inspector"), "AssetsInspectorPage"),
    ),
    beside(
      "closing-costs",
      screen(() => import("./closing-costs/closing-costs-inspector"), "ClosingCostsInspectorPage"),
    ),
    beside(
      "findings",
      screen(() => import("./findings/findings-inspector"), "FindingsInspectorPage"),
    ),
    beside(
      "liabilities",
      screen(() => import("./liabilities/liability-inspector"), "LiabilitiesInspectorPage"),
    ),
    beside(
      "real-estate",
      screen(() => import("./real-estate/property-inspector"), "RealEstateInspectorPage"),
    ),
  ],
  sidebar: [
    sidebar("/loans/:loanKey", undefined, loanSidebar),
    sidebar("/loans/:loanKey/documents", undefined, documentsSidebar),
    sidebar("/loans/:loanKey/documents/*catchAll", undefined, documentsSidebar),
    sidebar("/loans/:loanKey/*catchAll", undefined, loanSidebar),
  ],
  crumbs: [
    crumbs("/loans/:loanKey", undefined, loanTrail),
    crumbs("/loans/:loanKey/*catchAll", undefined, loanTrail),
    crumbs("/loans/:loanKey/assets", screen(crumbPages, "AssetsCrumbsPage"), loanTrail),
    crumbs("/loans/:loanKey/borrowers/:borrowerId", undefined, loanTrail, borrowerCrumb),
    crumbs("/loans/:loanKey/borrowers/:borrowerId/*catchAll", undefined, loanTrail, borrowerCrumb),
    crumbs("/loans/:loanKey/closing-costs", screen(crumbPages, "ClosingCostsCrumbsPage"), loanTrail),
    crumbs("/loans/:loanKey/credit", screen(crumbPages, "CreditCrumbsPage"), loanTrail),
    crumbs("/loans/:loanKey/credit/*catchAll", screen(crumbPages, "CreditCrumbsPage"), loanTrail),
    crumbs("/loans/:loanKey/documents", screen(crumbPages, "DocumentsCrumbsPage"), loanTrail),
    crumbs("/loans/:loanKey/findings", screen(crumbPages, "FindingsCrumbsPage"), loanTrail),
    crumbs("/loans/:loanKey/liabilities", screen(crumbPages, "LiabilitiesCrumbsPage"), loanTrail),
    crumbs("/loans/:loanKey/real-estate", screen(crumbPages, "RealEstateCrumbsPage"), loanTrail),
  ],
};
