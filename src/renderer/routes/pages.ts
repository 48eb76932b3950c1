import { NotYetAvailable } from "@/app/frame/not-yet-available";
import { type Entry, type Level, type Screen, screen } from "../router/entries";
import { redirects } from "./redirects";

const main: Level = { component: screen(() => import("@/app/frame/main-layout"), "MainLayout") };
const settings: Level = { component: screen(() => import("@/app/settings/settings-layout"), "SettingsLayout") };

const loansLoading = screen(() => import("@/app/pipeline/list/loans-list-skeleton"), "LoansListSkeleton");
const myLoans = () => import("@/app/pipeline/pages/my-loans");
const teamLoans = () => import("@/app/pipeline/pages/team-loans");
const workspaceLoans = () => import("@/app/pipeline/pages/workspace-loans");
const inMyLoans: Level[] = [main, { component: screen(myLoans, "MyLoansLayout"), loading: loansLoading }];
const inTeamLoans: Level[] = [main, { component: screen(teamLoans, "TeamLoansLayout"), loading: loansLoading }];
const inWorkspaceLoans: Level[] = [
  main,
  { component: screen(workspaceLoans, "WorkspaceLoansLayout"), loading: loansLoading },
];
const workspaceViews = () => import("@/app/pipeline/pages/workspace-views");
const workspaceViewsLoading: Level = {
  loading: screen(() => import("@/app/pipeline/pages/workspace-views-loading"), "WorkspaceViewsLoading"),
};

/** A list in the frame of its scope, which stays while tabs change. */
const loans = (path: string, component: Screen, layouts: Level[]): Entry => ({
  path,
  component,
  layouts: [...layouts, { loading: loansLoading }],
});

/** A screen that a later feature brings. */
const later = (path: string, ...layouts: Level[]): Entry => ({
  path,
  component: { load: async () => NotYetAvailable, loaded: NotYetAvailable },
  layouts: [main, ...layouts],
});

const redirect = (path: keyof typeof redirects): Entry => ({ path, component: redirects[path], layouts: [main] });

/**
 * Which screen answers each path, in which layouts. Of two patterns that match, the more precise one wins, then the
 * earlier one.
 */
export const pages: readonly Entry[] = [
  later("/calls"),
  later("/inbox"),
  later("/loans/:loanKey/assets"),
  later("/loans/:loanKey/borrowers/:borrowerId/employer/:employerId"),
  later("/loans/:loanKey/borrowers/:borrowerId"),
  later("/loans/:loanKey/closing-costs"),
  later("/loans/:loanKey/credit"),
  later("/loans/:loanKey/credit/:creditRequestId"),
  later("/loans/:loanKey/documents"),
  later("/loans/:loanKey/escrow"),
  later("/loans/:loanKey/findings"),
  later("/loans/:loanKey/liabilities"),
  later("/loans/:loanKey"),
  later("/loans/:loanKey/real-estate"),
  later("/loans/:loanKey/terms/:loanSetupId"),
  later("/meetings"),
  later("/meetings/past"),
  redirect("/meetings/:meetingId"),
  redirect("/messages"),
  { ...redirect("/messages"), path: "/messages/*path" },
  redirect("/my-loans/appointments"),
  loans("/my-loans/closed", screen(myLoans, "MyLoansClosedPage"), inMyLoans),
  redirect("/my-loans/credits"),
  loans("/my-loans/in-process", screen(myLoans, "MyLoansInProcessPage"), inMyLoans),
  loans("/my-loans/opportunities", screen(myLoans, "MyLoansOpportunitiesPage"), inMyLoans),
  loans("/my-loans", screen(myLoans, "MyLoansPage"), inMyLoans),
  loans("/my-loans/view/:viewId", screen(myLoans, "MyLoanViewPage"), inMyLoans),
  redirect("/notifications"),
  redirect("/sequences"),
  later("/onboard-phone-system"),
  later("/settings/agent", settings),
  later("/settings/ai", settings),
  redirect("/settings/automation"),
  redirect("/settings/broker-compensation"),
  later("/settings/company", settings),
  later("/settings/conditions/velto-library", settings),
  later("/settings/conditions", settings),
  later("/settings/conditions/:conditionTemplateId", settings),
  later("/settings/connected-accounts", settings),
  later("/settings/integrations/encompass", settings),
  later("/settings/integrations/fannie-mae", settings),
  later("/settings/integrations/freddie-mac", settings),
  later("/settings/integrations", settings),
  later("/settings/integrations/plaid", settings),
  later("/settings/integrations/truv", settings),
  later("/settings/integrations/:slug", settings),
  later("/settings/investors", settings),
  later("/settings/investors/:nmlsId", settings),
  later("/settings/lead-sources", settings),
  later("/settings/lead-sources/:slug", settings),
  later("/settings/margin-rules", settings),
  later("/settings/members", settings),
  later("/settings/notifications", settings),
  later("/settings/origination-fees", settings),
  redirect("/settings"),
  later("/settings/people", settings),
  later("/settings/phone-numbers", settings),
  later("/settings/pre-approval-letter", settings),
  later("/settings/preferences", settings),
  {
    path: "/settings/pricing",
    component: screen(() => import("@/app/settings/pricing/pricing-page"), "PricingPage"),
    layouts: [main, settings],
  },
  later("/settings/products", settings),
  later("/settings/profile", settings),
  later("/settings/rules-of-engagement", settings),
  later("/settings/voicemail", settings),
  later("/tasks"),
  loans("/teams/:teamId/loans/closed", screen(teamLoans, "TeamLoansClosedPage"), inTeamLoans),
  redirect("/teams/:teamId/loans/credits"),
  loans("/teams/:teamId/loans/in-process", screen(teamLoans, "TeamLoansInProcessPage"), inTeamLoans),
  loans("/teams/:teamId/loans/opportunities", screen(teamLoans, "TeamLoansOpportunitiesPage"), inTeamLoans),
  loans("/teams/:teamId/loans", screen(teamLoans, "TeamLoansPage"), inTeamLoans),
  loans("/teams/:teamId/loans/view/:viewId", screen(teamLoans, "TeamLoanViewPage"), inTeamLoans),
  redirect("/teams/:teamId"),
  loans("/workspace/loans/closed", screen(workspaceLoans, "WorkspaceLoansClosedPage"), inWorkspaceLoans),
  redirect("/workspace/loans/credits"),
  loans("/workspace/loans/in-process", screen(workspaceLoans, "WorkspaceLoansInProcessPage"), inWorkspaceLoans),
  loans("/workspace/loans/opportunities", screen(workspaceLoans, "WorkspaceLoansOpportunitiesPage"), inWorkspaceLoans),
  loans("/workspace/loans", screen(workspaceLoans, "WorkspaceLoansPage"), inWorkspaceLoans),
  loans("/workspace/loans/view/:viewId", screen(workspaceLoans, "WorkspaceLoanViewPage"), inWorkspaceLoans),
  redirect("/workspace"),
  later("/workspace/sequences"),
  later("/workspace/sequences/:sequenceId"),
  {
    path: "/workspace/views/new",
    component: screen(workspaceViews, "NewWorkspaceView"),
    layouts: [main, workspaceViewsLoading],
  },
  {
    path: "/workspace/views",
    component: screen(workspaceViews, "WorkspaceViewsPage"),
    layouts: [main, workspaceViewsLoading],
  },
  later("/chat"),
  later("/chat/:chatId"),
];
