import { api } from "@velto/backend/convex/_generated/api";
import { ASSET_TYPES } from "@velto/loan/vocabulary/loan-fields";
import { mismo, valuesOf } from "@velto/loan/vocabulary/mismo";
import { GIFTS } from "@velto/mismo/agency-kinds";
import { accountNumberOf } from "@velto/pricing/suggested-savings";
import { titleWords } from "@velto/utils/title";
import type { FunctionArgs } from "convex/server";
import { Suspense } from "react";
import { EnumCombobox } from "@/components/inputs/enum-combobox";
import { StoredAmount, StoredText } from "@/components/inputs/stored-fields";
import { preloadable } from "@/lib/data/preloadable";
import { PreloadBoundary } from "@/lib/data/preloads";
import { useFastQuery, useQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { loanRoute } from "@/lib/names/loan-route";
import { RecordInspector, RecordSection, RemoveRecord } from "../finances/record-inspector";
import { amountAs, ReadValues } from "../finances/read-values";
import { usePickedRecord } from "../finances/use-picked-record";
import { InspectorLoader } from "../layout/loan-inspector-layout";
import { type Asset, showAssetRemoval } from "./asset-caches";
import { firstAssets } from "./first-assets";
import { useUpdateLoanAsset } from "./use-update-loan-asset";

interface RouteProps {
  params: { loanKey: string };
}

export const AssetsInspectorPage = preloadable(function AssetsInspectorPage({ params }: RouteProps) {
  return (
    <Suspense fallback={<InspectorLoader />}>
      <CachedAssetInspector params={params} />
    </Suspense>
  );
});

const CachedAssetInspector = preloadable(function CachedAssetInspector({ params }: RouteProps) {
  return (
    <PreloadBoundary preloads={[firstAssets(loanRoute(params.loanKey))]}>
      <AssetInspector />
    </PreloadBoundary>
  );
});

function AssetInspector() {
  const assets: Asset[] = useFastQuery(api.loanAssets.list).page;
  const { pickedId, pick } = usePickedRecord("assetId", assets);
  const remove = useSave(api.loanAssets.remove, {
    title: "Couldn't Delete Asset",
    advice: "Try again.",
    isDeletion: true,
    show: (store, { id }) => showAssetRemoval(store, id),
  });
  const listed = assets.find(({ _id }) => _id === pickedId);
  // The table may have gone on to rows that only it has read.
  const single = useQuery(api.loanAssets.get, pickedId && !listed ? { id: pickedId } : "skip");
  const asset: Asset | null | undefined = listed ?? single;
  return (
    <RecordInspector
      title={titleWords(asset?.holderName) || "Asset"}
      menu={
        asset &&
        !asset.isPending && (
          <RemoveRecord
            noun="asset"
            name={titleWords(asset.holderName)}
            onRemove={() => {
              pick(null);
              return remove({ id: asset._id });
            }}
          />
        )
      }
    >
      {asset && !asset.isPending && <AssetForm key={asset._id} asset={asset} />}
    </RecordInspector>
  );
}

const sourceOptions = valuesOf(mismo.FundsSourceBase).map((value) => ({ value, label: titleWords(value) }));
const assetTypeOptions = ASSET_TYPES.map((value) => ({ value, label: titleWords(value) }));

function AssetForm({ asset }: { asset: Asset }) {
  const updateAsset = useUpdateLoanAsset();
  const save = (update: FunctionArgs<typeof api.loanAssets.update>["update"]) => updateAsset({ id: asset._id, update });
  return (
    <RecordSection title="Details">
      <StoredText label="Holder Name" value={asset.holderName} onSave={(holderName) => save({ holderName })} />
      <EnumCombobox
        label="Type"
        options={assetTypeOptions}
        value={asset.type}
        onValueChange={(type) => void save({ type })}
      />
      {GIFTS.includes(asset.type) && (
        <EnumCombobox
          label="Source"
          options={sourceOptions}
          value={asset.fundsSourceType}
          onValueChange={(fundsSourceType) => void save({ fundsSourceType })}
        />
      )}
      <StoredAmount label="Balance" value={asset.amount} onSave={(amount) => save({ amount })} />
      <StoredText label="Account ID" value={accountNumberOf(asset)} onSave={(accountId) => save({ accountId })} />
      <ReadValues
        entity={{ type: "asset", id: asset._id }}
        valuesIn={(documents) => {
          const balance = amountAs(documents, "ending_balance");
          return [
            balance && {
              ...balance,
              label: "Balance",
              isEntered: balance.value === asset.amount,
              use: () => save({ amount: balance.value }),
            },
          ];
        }}
      />
    </RecordSection>
  );
}
