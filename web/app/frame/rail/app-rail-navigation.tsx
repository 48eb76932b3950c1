import { CursorAi16 } from "@velto/ui/components/icons/16px/cursor-ai";
import { Kbd } from "@velto/ui/components/kbd";
import { SidebarMenu, SidebarMenuItem } from "@velto/ui/components/sidebar";
import { ChartColumnBig, House, Settings } from "lucide-react";
import type { ComponentType, ReactNode } from "react";
import type { Offered } from "@velto/definitions/rights";
import { Link } from "@/lib/navigation/link";
import { usePathname } from "@/lib/navigation/router-context";
import { useRights } from "@/lib/rights/use-rights";
import { RailButton } from "./rail-button";

interface RailEntry {
  label: string;
  href: string;
  icon: ComponentType<{ className?: string }>;
  /** First part of the paths that it stands for; home stands for all others. */
  section?: string;
  tooltip?: ReactNode;
  showWhen?: Offered;
  /** Its page is still to come. */
  isLater?: boolean;
}

const SETTINGS: RailEntry = {
  label: "Settings",
  href: "/settings/preferences",
  section: "settings",
  icon: Settings,
  tooltip: (
    <>
      Go to Settings <Kbd>G</Kbd> then <Kbd>S</Kbd>
    </>
  ),
};

const ENTRIES: readonly RailEntry[] = [
  { label: "Home", href: "/my-loans", icon: House },
  { label: "Chats", href: "/chat", section: "chat", icon: CursorAi16, showWhen: "mayAskAgent" },
  { label: "Reporting", href: "/reporting", section: "reporting", icon: ChartColumnBig, isLater: true },
];

const SECTIONS = [...ENTRIES, SETTINGS].map(({ section }) => section);

function RailLink({ entry: { label, href, section, icon: Glyph, tooltip = label, isLater } }: { entry: RailEntry }) {
  const current = usePathname().split("/")[1];
  const isActive = section === (SECTIONS.includes(current) ? current : undefined);
  if (isLater)
    return (
      <SidebarMenuItem>
        <RailButton aria-disabled aria-label={label} tooltip={tooltip} className="aria-disabled:pointer-events-auto">
          <Glyph />
        </RailButton>
      </SidebarMenuItem>
    );
  return (
    <SidebarMenuItem>
      <RailButton
        isActive={isActive}
        tooltip={tooltip}
        render={<Link href={href} aria-label={label} aria-current={isActive ? "page" : undefined} />}
      >
        <Glyph className={isActive ? "fill-current/25" : undefined} />
      </RailButton>
    </SidebarMenuItem>
  );
}

/** The main parts of the workspace. */
export function AppRailNavigation() {
  const rights = useRights();
  return (
    <SidebarMenu className="gap-2">
      {ENTRIES.filter(({ showWhen }) => !showWhen || rights[showWhen]).map((entry) => (
        <RailLink key={entry.href} entry={entry} />
      ))}
    </SidebarMenu>
  );
}

export function AppRailSettingsButton() {
  return <RailLink entry={SETTINGS} />;
}
