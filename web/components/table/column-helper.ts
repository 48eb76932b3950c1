import type {
  AccessorFn,
  AccessorFnColumnDef,
  AccessorKeyColumnDef,
  AppColumnDefBase,
  AppColumnHelper,
  DeepKeys,
  DeepValue,
} from "@tanstack/react-table";
import { type ColumnLayout, withLayout } from "./column-layout";
import type { AppFeatures, TableDocument } from "./table-contexts";
import { tableHook } from "./table-hook";

type KitHelper<Data extends TableDocument> = ReturnType<typeof tableHook.createAppColumnHelper<Data>>;
type CellComponents =
  KitHelper<TableDocument> extends AppColumnHelper<AppFeatures, TableDocument, infer Cells, infer _Heads>
    ? Cells
    : never;

type ValueOf<Data, Accessor> =
  Accessor extends AccessorFn<Data & object, infer Value>
    ? Value
    : Accessor extends DeepKeys<Data & object>
      ? DeepValue<Data & object, Accessor>
      : never;

type AccessorColumn<Data extends TableDocument, Value> = AppColumnDefBase<
  AppFeatures,
  Data,
  Value,
  CellComponents,
  Record<never, never>
> &
  ColumnLayout;

/** The table library's column helper, whose columns also accept layout properties. */
export type ColumnHelper<Data extends TableDocument> = Omit<KitHelper<Data>, "accessor" | "display" | "group"> & {
  accessor: <Accessor extends AccessorFn<Data> | DeepKeys<Data>, Value extends ValueOf<Data, Accessor>>(
    accessor: Accessor,
    column: AccessorColumn<Data, Value> & (Accessor extends AccessorFn<Data> ? { id: string } : unknown),
  ) => Accessor extends AccessorFn<Data>
    ? AccessorFnColumnDef<AppFeatures, Data, Value>
    : AccessorKeyColumnDef<AppFeatures, Data, Value>;
  display: (column: Parameters<KitHelper<Data>["display"]>[0] & ColumnLayout) => ReturnType<KitHelper<Data>["display"]>;
  group: (column: Parameters<KitHelper<Data>["group"]>[0] & ColumnLayout) => ReturnType<KitHelper<Data>["group"]>;
};

export function createAppColumnHelper<Data extends TableDocument>(): ColumnHelper<Data> {
  const helper = tableHook.createAppColumnHelper<Data>();
  const accessor = helper.accessor as (accessor: unknown, column: object) => never;
  return {
    ...helper,
    accessor: (key, column) =>
      accessor(key, { ...(column.filter && { filterFn: "predicate" }), ...withLayout(column) }),
    display: (column) => helper.display(withLayout(column)),
    group: (column) => helper.group(withLayout(column)),
  };
}
