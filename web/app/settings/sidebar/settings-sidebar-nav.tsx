import { ChevronRightSmall16 } from "@velto/ui/components/icons/16px/chevron-right-small";
import { Pin16 } from "@velto/ui/components/icons/16px/pin";
import { PinFill16 } from "@velto/ui/components/icons/16px/pin-fill";
import { SidebarMenuAction, SidebarMenuBadge, SidebarMenuButton, SidebarMenuItem } from "@velto/ui/components/sidebar";
import { useMemo } from "react";
import { useRights } from "@/lib/rights/use-rights";
import { displayedNodes, type NavLink, type NavNode } from "./settings-navigation";
import { SidebarLink } from "@/app/frame/sidebars/sidebar-link";
import { SidebarSection } from "@/app/frame/sidebars/sidebar-section";
import { useSettingsNavigation } from "./use-settings-navigation";

/** The settings pages that match the search text, all of them without one. */
export function SettingsSidebarNav({ searchQuery = "" }: { searchQuery?: string }) {
  const rights = useRights();
  const navigation = useSettingsNavigation();
  const { pinnedHrefs } = navigation;
  const text = searchQuery.trim();
  const nodes = useMemo(
    () =>
      displayedNodes({
        searchQuery: text,
        pinnedHrefs,
        mayShow: (right) => rights[right],
      }),
    [text, pinnedHrefs, rights],
  );
  if (nodes.length === 0)
    return <output className="block text-muted-foreground px-5 py-2">No settings found. Try another search.</output>;
  return (
    <>
      {nodes.map((node) => (
        <SettingsSidebarNavItem
          key={node.type === "group" ? node.id : node.href}
          item={node}
          isSearching={text !== ""}
          navigation={navigation}
        />
      ))}
    </>
  );
}

interface NavItemProps<Item> {
  item: Item;
  isSearching: boolean;
  navigation: ReturnType<typeof useSettingsNavigation>;
}

function SettingsSidebarNavItem({ item, isSearching, navigation }: NavItemProps<NavNode>) {
  if (item.type === "item") return <SettingsLink item={item} navigation={navigation} isSearching={isSearching} />;
  const children = item.items.map((child) => (
    <SettingsSidebarNavItem
      key={child.type === "group" ? child.id : child.href}
      item={child}
      isSearching={isSearching}
      navigation={navigation}
    />
  ));
  if (item.hidden) return children;
  return (
    <SidebarSection
      label={item.label}
      open={isSearching || !navigation.closedGroups.includes(item.label)}
      onOpenChange={(open) => {
        // Groups opened by a search aren't stored as the member's choice.
        if (!isSearching) navigation.setGroupOpen(item.label, open);
      }}
    >
      {children}
    </SidebarSection>
  );
}

function SettingsLink({ item, navigation }: NavItemProps<NavLink>) {
  const { href, label, icon: Glyph, activePath, isExpandable, unimplemented } = item;
  const isPinned = navigation.pinnedHrefs.includes(href);
  const atEnd = (
    <>
      {isExpandable && (
        <SidebarMenuBadge className="group-hover/menu-item:opacity-0">
          <ChevronRightSmall16 className="size-4" />
        </SidebarMenuBadge>
      )}
      <SidebarMenuAction
        showOnHover
        aria-label={isPinned ? `Unpin ${label}` : `Pin ${label}`}
        onClick={() => navigation.togglePin(href)}
      >
        {isPinned ? <PinFill16 className="opacity-50" /> : <Pin16 />}
      </SidebarMenuAction>
    </>
  );
  if (unimplemented)
    return (
      <SidebarMenuItem>
        <SidebarMenuButton disabled>
          <Glyph />
          <span>{label}</span>
        </SidebarMenuButton>
        {atEnd}
      </SidebarMenuItem>
    );
  return (
    <SidebarLink href={href} label={label} icon={<Glyph />} activePath={activePath}>
      {atEnd}
    </SidebarLink>
  );
}
