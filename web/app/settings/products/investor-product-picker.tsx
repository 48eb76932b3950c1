import { INVESTOR_PRODUCTS_BY_ID } from "@velto/pricing/investor-products";
import {
  getInvestorForProduct,
  getInvestorProductDescription,
  matchesProductSearch,
} from "@velto/pricing/utils/catalog";
import { CheckboxField } from "@velto/ui/components/checkbox-field";
import { CheckboxGroup } from "@velto/ui/components/checkbox-group";
import { Fieldset, Legend } from "@velto/ui/components/fieldset";
import { useState } from "react";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { SettingsCatalogSearch } from "@/components/settings/settings-catalog";
import { Link } from "@/lib/navigation/link";
import { useEnabledInvestors, whyNoProducts } from "./investors";

interface InvestorProductPickerProps {
  value: readonly string[];
  onValueChange: (ids: string[]) => void;
}

/** Every product of the enabled investors, and those that are already chosen. */
export function InvestorProductPicker({ value, onValueChange }: InvestorProductPickerProps) {
  const enabled = useEnabledInvestors();
  const [query, setQuery] = useState("");
  // Products chosen when the dialog opened stay in the list until it closes, so that they can be chosen again.
  const [chosenBefore] = useState(value);
  const isEnabled = (id: string) => enabled?.has(getInvestorForProduct(id)?.nmlsId ?? "") === true;
  const selected = new Set([...chosenBefore, ...value]);
  const candidates = [...new Set([...INVESTOR_PRODUCTS_BY_ID.keys(), ...selected])].filter(
    (id) => (selected.has(id) || isEnabled(id)) && matchesProductSearch({ name: "", investorProductIds: [id] }, query),
  );

  const describe = (id: string) => {
    const investor = getInvestorForProduct(id);
    if (!investor) return `Not in the catalog: ${id}. Uncheck to remove.`;
    const note = isEnabled(id)
      ? undefined
      : enabled
        ? `Enable ${investor.name} in Investors to select this product.`
        : "Loading investors…";
    return (
      <>
        {getInvestorProductDescription(id)}
        {note && <span className="block text-xs">{note}</span>}
      </>
    );
  };

  return (
    <Fieldset className="flex max-w-none flex-col gap-3">
      <Legend>Investor Products</Legend>
      <p className="text-sm text-muted-foreground">
        Select products from your enabled investors.{" "}
        <Link
          href="/settings/investors"
          className="text-foreground underline underline-offset-4"
          onClick={() => globalDialog.close()}
        >
          Manage Investors
        </Link>
      </p>
      <SettingsCatalogSearch label="Search investor products" value={query} onValueChange={setQuery} />
      <CheckboxGroup
        aria-label="Investor products"
        className="-m-px -me-2.25 max-h-[clamp(8rem,100dvh-35rem,20rem)] items-stretch gap-2 overflow-y-auto scroll-fade p-px [scrollbar-gutter:stable]"
        value={[...value]}
        onValueChange={(ids) => onValueChange(ids)}
      >
        {candidates.map((id) => (
          <CheckboxField
            key={id}
            value={id}
            className="py-2"
            label={INVESTOR_PRODUCTS_BY_ID.get(id)?.name ?? "Unknown Investor Product"}
            description={describe(id)}
          />
        ))}
      </CheckboxGroup>
      {candidates.length === 0 && (
        <p className="text-sm text-muted-foreground">
          {whyNoProducts(enabled) ?? "No products match. Try another investor, product name, or code."}
        </p>
      )}
      <p aria-live="polite" className="text-xs text-muted-foreground">
        {value.length} selected
      </p>
    </Fieldset>
  );
}
