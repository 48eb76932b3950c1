import { crumbs, main, pathCrumbs, sidebar } from "@/app/frame/levels";
import { type Entry, type FeatureRoutes, leadsTo, type Level, screen } from "@/lib/navigation/routes";

const settings: Level = {
  component: screen(() => import("./settings-layout"), "SettingsLayout"),
  loading: screen(() => import("./settings-loading"), "SettingsLoading"),
};
const settingsSidebar: Level = {
  component: screen(() => import("./sidebar/settings-sidebar-layout"), "SettingsSidebarLayout"),
};

/** The letter designer fills the window and scrolls by itself. */
const letterLoading: Level = {
  loading: screen(() => import("./pre-approval-letter/pre-approval-letter-loading"), "PreApprovalLetterLoading"),
};

/** A page below /settings; `levels` are gates such as `only("mayAdminister")`. */
const settingsPage = <Module, Name extends keyof Module & string>(
  path: string,
  load: () => Promise<Module>,
  name: Name,
  ...levels: Level[]
): Entry => ({ path: `/settings/${path}`, component: screen(load, name), layouts: [main, settings, ...levels] });

const conditions = () => import("./conditions/collection/conditions-page");
type ConditionsScreen = keyof Awaited<ReturnType<typeof conditions>>;

/** Pages for condition templates use the window's full width, with their tabs below the top bar. */
const conditionsPage = (path: string, name: ConditionsScreen, loading: ConditionsScreen): Entry => ({
  path: `/settings/conditions${path}`,
  component: screen(conditions, name),
  layouts: [main, { loading: screen(conditions, loading) }],
});

const connectedAccounts = () => import("./connected-accounts/connected-accounts-page");
const integrationSkeletons = () => import("./integrations/integration-skeletons");
const integrations = () => import("./integrations/integration-page");

/** The page of one outside service, with its own loading view. */
const integrationPage = (
  slug: string,
  name: keyof Awaited<ReturnType<typeof integrations>>,
  loading: keyof Awaited<ReturnType<typeof integrationSkeletons>>,
): Entry =>
  settingsPage(`integrations/${slug}`, integrations, name, { loading: screen(integrationSkeletons, loading) });

const leadSources = () => import("./lead-sources/lead-sources-page");
const leadSourcesLoading: Level = { loading: screen(leadSources, "LeadSourcesLoading") };

const redirect = (path: string, target: string): Entry => ({ path, component: leadsTo(() => target), layouts: [main] });

export const settingsRoutes: FeatureRoutes = {
  pages: [
    redirect("/settings", "/settings/preferences"),
    redirect("/settings/automation", "/settings/ai#automation"),
    redirect("/settings/broker-compensation", "/settings/investors"),
    settingsPage("agent", () => import("./agent/agent-page"), "SettingsAgentPage", {
      loading: screen(() => import("./agent/agent-page"), "AgentLoading"),
    }),
    settingsPage("ai", () => import("./ai/ai-page"), "AiPage", {
      loading: screen(() => import("./ai/ai-page"), "AiLoading"),
    }),
    settingsPage("company", () => import("./company/company-page"), "CompanyInfoPage"),
    conditionsPage("", "SettingsConditionsPage", "ConditionsLoading"),
    conditionsPage("/velto-library", "SettingsConditionLibraryPage", "ConditionsLibraryLoading"),
    {
      path: "/settings/conditions/:conditionTemplateId",
      component: screen(() => import("./conditions/template/condition-template-page"), "SettingsConditionTemplatePage"),
      layouts: [
        main,
        {
          loading: screen(() => import("./conditions/template/template-detail-skeleton"), "TemplateDetailSkeleton"),
        },
      ],
    },
    settingsPage("connected-accounts", connectedAccounts, "ConnectedAccountsPage", {
      loading: screen(connectedAccounts, "ConnectedAccountsRouteLoading"),
    }),
    settingsPage("integrations", () => import("./integrations/integrations-page"), "SettingsIntegrationsPage", {
      loading: screen(integrationSkeletons, "IntegrationsLoading"),
    }),
    integrationPage(":slug", "IntegrationCatalogPage", "IntegrationLoading"),
    integrationPage("encompass", "EncompassPage", "EncompassLoading"),
    integrationPage("arive", "ArivePage", "AriveLoading"),
    settingsPage("integrations/fannie-mae", () => import("./integrations/fannie-mae-page"), "FannieMaePage", {
      loading: screen(integrationSkeletons, "FannieMaePageLoading"),
    }),
    integrationPage("freddie-mac", "FreddieMacPage", "FreddieMacLoading"),
    integrationPage("plaid", "PlaidPage", "PlaidLoading"),
    integrationPage("truv", "TruvPage", "TruvLoading"),
    settingsPage("investors", () => import("./investors/investors-page"), "SettingsInvestorsPage"),
    settingsPage("investors/:nmlsId", () => import("./investors/investor-page"), "InvestorPage"),
    settingsPage("lead-sources", leadSources, "SettingsLeadSourcesPage", leadSourcesLoading),
    settingsPage(
      "lead-sources/:slug",
      () => import("./lead-sources/source/lead-source-page"),
      "LeadSourcePage",
      leadSourcesLoading,
      { loading: screen(() => import("./lead-sources/source/lead-source-page"), "LeadSourceRouteLoading") },
    ),
    settingsPage("margin-rules", () => import("./margin-rules/margin-rules-page"), "SettingsMarginRulesPage"),
    settingsPage("members", () => import("./members/members-page"), "MembersPage"),
    settingsPage("notifications", () => import("./notifications/notifications-page"), "SettingsNotificationsPage", {
      loading: screen(() => import("./notifications/notifications-page"), "NotificationsLoading"),
    }),
    settingsPage(
      "origination-fees",
      () => import("./origination-fees/origination-fees-page"),
      "SettingsOriginationFeesPage",
    ),
    settingsPage("people", () => import("./people/people-page"), "SettingsPeoplePage"),
    settingsPage("phone-numbers", () => import("./phone-numbers/phone-numbers-page"), "SettingsPhoneNumbersPage", {
      loading: screen(() => import("./phone-numbers/phone-numbers-page"), "PhoneNumbersPageLoading"),
    }),
    {
      path: "/settings/pre-approval-letter",
      component: screen(() => import("./pre-approval-letter/pre-approval-letter-page"), "PreApprovalLetterPage"),
      layouts: [main, letterLoading],
    },
    settingsPage("preferences", () => import("./preferences/preferences-page"), "PreferencesPage"),
    settingsPage("pricing", () => import("./pricing/pricing-page"), "PricingPage"),
    settingsPage("products", () => import("./products/products-page"), "LoanProductsSettingsPage"),
    settingsPage("profile", () => import("./profile/profile-page"), "ProfilePage"),
    settingsPage(
      "rules-of-engagement",
      () => import("./rules-of-engagement/engagement-page"),
      "SettingsEngagementPage",
    ),
    settingsPage("voicemail", () => import("./voicemail/voicemail-page"), "VoicemailPage"),
  ],
  sidebar: [
    sidebar("/settings", undefined, settingsSidebar),
    sidebar("/settings/*catchAll", undefined, settingsSidebar),
  ],
  crumbs: [
    crumbs(
      "/settings/lead-sources/:slug",
      screen(() => import("./lead-sources/source/lead-source-crumbs"), "LeadSourceCrumbs"),
    ),
    crumbs(
      "/settings/integrations/:slug",
      screen(() => import("./integrations/integration-crumbs"), "IntegrationCrumbs"),
    ),
    crumbs(
      "/settings/investors/:nmlsId",
      screen(() => import("./investors/investor-crumbs"), "InvestorCrumbs"),
    ),
    crumbs("/settings/conditions/velto-library", undefined, pathCrumbs),
    crumbs(
      "/settings/conditions/:conditionTemplateId",
      screen(() => import("./conditions/template/condition-template-crumbs"), "ConditionTemplateCrumbs"),
    ),
  ],
};
