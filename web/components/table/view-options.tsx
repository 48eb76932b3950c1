import { Field, FieldLabel } from "@velto/ui/components/field";
import { Select, SelectItem, SelectPopup, SelectTrigger, SelectValue } from "@velto/ui/components/select";
import { useTableContext } from "./table-contexts";
import { getColumnLabel } from "./use-table-filter-controls";

const DIRECTIONS = [
  { label: "Descending", value: "desc" },
  { label: "Ascending", value: "asc" },
];

/** Groups and orders the rows of the surrounding table, by one column each. */
export function ViewOptions() {
  const table = useTableContext();
  return (
    <table.Subscribe selector={({ grouping, sorting }) => ({ groupBy: grouping[0], sort: sorting[0] })}>
      {({ groupBy, sort }) => {
        const columns = table.getAllLeafColumns();
        const toItem = (column: (typeof columns)[number]) => ({ label: getColumnLabel(column), value: column.id });
        const groups = columns.filter(({ columnDef: { meta } }) => meta?.groupOrders);
        const orders = groups.find(({ id }) => id === groupBy)?.columnDef.meta?.groupOrders;
        const orderable = columns.filter(
          ({ id, columnDef: { meta } }) => meta?.orderable && (!orders || orders.includes(id)),
        );
        return (
          <>
            <Choice
              label="Group by"
              items={[{ label: "None", value: "" }, ...groups.map(toItem)]}
              value={groupBy ?? ""}
              onChange={(id) => table.setGrouping(id ? [id] : [])}
            />
            <Choice
              label="Order by"
              items={orderable.map(toItem)}
              value={sort?.id ?? null}
              onChange={(id) => table.setSorting([{ id, desc: sort?.desc ?? true }])}
            />
            <Choice
              label="Direction"
              items={DIRECTIONS}
              value={sort?.desc ? "desc" : "asc"}
              onChange={(direction) => sort && table.setSorting([{ id: sort.id, desc: direction === "desc" }])}
            />
          </>
        );
      }}
    </table.Subscribe>
  );
}

type ChoiceProps = {
  label: string;
  items: { label: string; value: string }[];
  value: string | null;
  onChange: (value: string) => void;
};

function Choice({ label, items, value, onChange }: ChoiceProps) {
  return (
    <Field className="grid grid-cols-[5rem_1fr] items-center">
      <FieldLabel>{label}</FieldLabel>
      <Select items={items} value={value} onValueChange={(next) => next !== null && onChange(next)}>
        <SelectTrigger size="sm" aria-label={label}>
          {/* Here an empty value is a choice, so it isn't drawn as a placeholder. */}
          <SelectValue className={value === "" ? "data-placeholder:text-foreground" : undefined} />
        </SelectTrigger>
        <SelectPopup>
          {items.map((item) => (
            <SelectItem key={item.value} value={item.value}>
              {item.label}
            </SelectItem>
          ))}
        </SelectPopup>
      </Select>
    </Field>
  );
}
