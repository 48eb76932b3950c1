import { later, main, sidebar } from "@/app/frame/levels";
import { type Entry, type FeatureRoutes, leadsTo, type Level, type Screen, screen } from "@/lib/navigation/routes";

const settings: Level = { component: screen(() => import("./settings-layout"), "SettingsLayout") };
const settingsSidebar: Level = {
  component: screen(() => import("./sidebar/settings-sidebar-layout"), "SettingsSidebarLayout"),
};

const page = (path: string, component: Screen): Entry => ({ path, component, layouts: [main, settings] });
const redirect = (path: string, target: string): Entry => ({ path, component: leadsTo(() => target), layouts: [main] });

export const settingsRoutes: FeatureRoutes = {
  pages: [
    redirect("/settings", "/settings/preferences"),
    redirect("/settings/automation", "/settings/ai#automation"),
    redirect("/settings/broker-compensation", "/settings/investors"),
    page(
      "/settings/pricing",
      screen(() => import("./pricing/pricing-page"), "PricingPage"),
    ),
    ...[
      "/settings/agent",
      "/settings/ai",
      "/settings/company",
      "/settings/conditions",
      "/settings/conditions/velto-library",
      "/settings/conditions/:conditionTemplateId",
      "/settings/connected-accounts",
      "/settings/integrations",
      "/settings/integrations/encompass",
      "/settings/integrations/fannie-mae",
      "/settings/integrations/freddie-mac",
      "/settings/integrations/plaid",
      "/settings/integrations/truv",
      "/settings/integrations/:slug",
      "/settings/investors",
      "/settings/investors/:nmlsId",
      "/settings/lead-sources",
      "/settings/lead-sources/:slug",
      "/settings/margin-rules",
      "/settings/members",
      "/settings/notifications",
      "/settings/origination-fees",
      "/settings/people",
      "/settings/phone-numbers",
      "/settings/pre-approval-letter",
      "/settings/preferences",
      "/settings/products",
      "/settings/profile",
      "/settings/rules-of-engagement",
      "/settings/voicemail",
    ].map((path) => later(path, settings)),
  ],
  sidebar: [
    sidebar("/settings", undefined, settingsSidebar),
    sidebar("/settings/*catchAll", undefined, settingsSidebar),
  ],
};
