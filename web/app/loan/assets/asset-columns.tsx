import { accountNumberOf } from "@velto/pricing/suggested-savings";
import { titleWords } from "@velto/utils/title";
import { createAppColumnHelper } from "@/components/table/column-helper";
import { DollarsCell } from "../finances/dollars";
import { RecordNameCell } from "../finances/record-name-cell";
import type { Asset } from "./asset-caches";

const helper = createAppColumnHelper<Asset>();

export const assetColumns = helper.columns([
  helper.accessor("holderName", {
    header: "Holder",
    hideHeader: true,
    width: "fill",
    minWidth: 160,
    cell: ({ row: { original: asset } }) => (
      <RecordNameCell
        name={titleWords(asset.holderName) || "Asset"}
        accountId={accountNumberOf(asset)}
        isPending={asset.isPending}
      >
        {titleWords(asset.type)}
      </RecordNameCell>
    ),
  }),
  helper.accessor("type", {
    header: "Type",
    width: "fit",
    minWidth: 144,
    cell: ({ cell, getValue }) => <cell.TextCell>{titleWords(getValue())}</cell.TextCell>,
  }),
  helper.accessor("amount", {
    header: "Balance",
    align: "right",
    width: "fit",
    minWidth: 80,
    cell: ({ getValue }) => <DollarsCell amount={getValue()} />,
  }),
]);
