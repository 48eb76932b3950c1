import { api } from "@velto/backend/convex/_generated/api";
import { HoverLink } from "@/components/inputs/hover-link";
import { SettingsCardList, SettingsCardPanel, SettingsCardRow } from "@/components/settings/settings-card";
import { SettingsShellAction } from "@/components/settings/settings-shell";
import { useFastQuery } from "@/lib/data/queries";
import { useRights } from "@/lib/rights/use-rights";
import { LeadSourceRow, SourceAvatar } from "./lead-source-row";
import { openCreateLeadSource } from "./open-create-lead-source";

export function CreateLeadSourceButton() {
  const { mayManageLeadSources } = useRights();
  return mayManageLeadSources && <SettingsShellAction aria-label="Create Lead Source" onClick={openCreateLeadSource} />;
}

/** First letters of the first two words. */
const wordInitials = (name: string): string =>
  name
    .split(/\s+/)
    .filter(Boolean)
    .slice(0, 2)
    .map((word) => String.fromCodePoint(word.codePointAt(0)!))
    .join("")
    .toUpperCase();

export function SettingsLeadSourcesPageClient() {
  const sources = useFastQuery(api.leadProviders.list);
  const counts = useFastQuery(api.leadProviders.counts);
  return (
    <SettingsCardPanel>
      <SettingsCardList>
        {sources.length === 0 && (
          <SettingsCardRow className="text-sm text-muted-foreground">
            Create a lead source to organize incoming leads.
          </SettingsCardRow>
        )}
        {sources.map(({ _id, name, slug, color, priority }) => (
          <SettingsCardRow key={_id} className="p-0 text-sm hover:bg-accent">
            <HoverLink
              href={`/settings/lead-sources/${slug}`}
              className="flex min-h-15 w-full min-w-0 items-center gap-3 px-3.5 py-2.5 outline-none focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset"
            >
              <LeadSourceRow
                avatar={<SourceAvatar color={color}>{wordInitials(name)}</SourceAvatar>}
                {...{ name, slug }}
                count={counts[_id] ?? 0}
                priority={priority ?? "—"}
              />
            </HoverLink>
          </SettingsCardRow>
        ))}
      </SettingsCardList>
    </SettingsCardPanel>
  );
}
