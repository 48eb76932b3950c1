import { toastManager } from "@velto/ui/components/toast";
import { useMemo } from "react";
import { useMemberPreferences, useUpdateMemberPreferences } from "@/lib/rights/use-member-preferences";

/** Pages that moved: a pin of the old one stands for the new one. */
const MOVED: Record<string, string> = { "/settings/automation": "/settings/ai" };

const unique = (hrefs: readonly string[]): string[] => [...new Set(hrefs.map((href) => MOVED[href] ?? href))];

/** Which settings pages the member has pinned and which groups are closed, with the ways to change it. */
export function useSettingsNavigation() {
  const preferences = useMemberPreferences();
  const { updateMemberPreferences } = useUpdateMemberPreferences();
  const stored = preferences?.settingsNav;
  const pinnedHrefs = useMemo(() => unique(stored?.pinnedHrefs ?? []), [stored]);
  const closedGroups = useMemo(() => stored?.closedGroups ?? [], [stored]);

  const save = (change: { pinnedHrefs?: string[]; closedGroups?: string[] }, description: string) => {
    if (!preferences) return;
    const settingsNav = { ...stored, pinnedHrefs, ...change };
    updateMemberPreferences({ id: preferences._id, update: { settingsNav } }).catch(() =>
      toastManager.add({ type: "error", title: "Couldn't Save Navigation", description }),
    );
  };
  return {
    pinnedHrefs,
    closedGroups,
    setGroupOpen: (label: string, open: boolean) => {
      const others = closedGroups.filter((closed) => closed !== label);
      save({ closedGroups: open ? others : [...others, label] }, "Try changing the setting again.");
    },
    togglePin: (href: string) => {
      const others = pinnedHrefs.filter((pinned) => pinned !== href);
      const isPinned = others.length < pinnedHrefs.length;
      save({ pinnedHrefs: isPinned ? others : [...others, href] }, "Try pinning the page again.");
    },
  };
}
