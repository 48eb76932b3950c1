import type { ImportFieldMapping } from "@velto/leads/import-mapping";
import { previewValue } from "@velto/leads/map-file";
import { Field, FieldDescription, FieldLabel } from "@velto/ui/components/field";
import { ColumnsPicker } from "./column-picker";
import type { LeadFileFacts } from "./lead-file-reader";

interface MappingFieldsProps {
  mappings: readonly ImportFieldMapping[];
  file: LeadFileFacts;
  onChange: (fieldName: string, columns: string[]) => void;
}

/** Each field with its columns, beside the value that the first lead would get. */
export function MappingFields({ mappings, file, onChange }: MappingFieldsProps) {
  return (
    <div className="grid items-start gap-6 md:grid-cols-2">
      <div className="flex flex-col gap-2.5">
        {mappings.map(({ field, sourceColumns, transforms }) => (
          <Field key={field.name} className="grid w-full grid-cols-[9rem_minmax(0,1fr)] items-center gap-x-3 gap-y-1">
            <FieldLabel>{field.required ? `${field.label} *` : field.label}</FieldLabel>
            <ColumnsPicker
              columnNames={file.columnNames}
              value={sourceColumns}
              onValueChange={(columns) => onChange(field.name, columns)}
            />
            {transforms.length > 0 && (
              <FieldDescription className="col-start-2">
                {`Transforms: ${transforms.map(({ type }) => type).join(", ")}`}
              </FieldDescription>
            )}
          </Field>
        ))}
      </div>
      <LeadPreview mappings={mappings} file={file} />
    </div>
  );
}

function LeadPreview({ mappings, file }: Pick<MappingFieldsProps, "mappings" | "file">) {
  const [row = {}] = file.records;
  return (
    <section aria-label="Lead preview" className="sticky top-0 rounded-2xl border p-4 text-sm">
      <h3 className="mb-3 font-medium">Lead Preview · Row 1</h3>
      <dl className="grid grid-cols-[9rem_minmax(0,1fr)] gap-x-3 gap-y-1.5">
        {mappings.map((mapping) => (
          <div key={mapping.field.name} className="col-span-full grid grid-cols-subgrid">
            <dt className="text-muted-foreground">{mapping.field.label}</dt>
            <dd className="wrap-anywhere">{previewValue(mapping, row) || "—"}</dd>
          </div>
        ))}
      </dl>
    </section>
  );
}
