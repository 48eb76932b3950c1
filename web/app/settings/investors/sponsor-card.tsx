import { api } from "@velto/backend/convex/_generated/api";
import { Switch } from "@velto/ui/components/switch";
import { SettingsField, SettingsFields } from "@/components/settings/settings-fields";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";

const { listMine, update } = api.orgInvestors;

/** Only an enabled investor can sponsor the organization. */
export function SponsorCard({ nmlsId }: { nmlsId: string }) {
  const investor = useFastQuery(listMine).find((each) => each.nmlsId === nmlsId);
  const save = useSave(update, {
    title: "Couldn't Update Sponsoring Lender",
    advice: "Try again.",
    show: (store, { update: change }) => {
      const investors = store.getQuery(listMine, {});
      const shown = investors?.map((each) => (each.nmlsId === nmlsId ? { ...each, ...change } : each));
      if (shown) store.setQuery(listMine, {}, shown);
    },
  });
  if (!investor?.enabled) return null;
  return (
    <SettingsFields title="Loan Product Advisor">
      <SettingsField
        label="Sponsoring Lender"
        description="Approved to sponsor your organization. Until you mark an investor, all enabled ones are offered."
      >
        <Switch
          checked={investor.isSponsor}
          onCheckedChange={(isSponsor) => void save({ nmlsId, update: { isSponsor } })}
        />
      </SettingsField>
    </SettingsFields>
  );
}
