import { worksHere } from "@velto/definitions/rights";
import { chooseColumns } from "@velto/leads/choose-columns";
import type { FileMapping } from "@velto/leads/map-file";
import { Alert, AlertActions, AlertClose, AlertDescription, AlertTitle } from "@velto/ui/components/alert";
import { Button } from "@velto/ui/components/button";
import { CheckboxField } from "@velto/ui/components/checkbox-field";
import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { Field, FieldDescription, FieldLabel } from "@velto/ui/components/field";
import { Input } from "@velto/ui/components/input";
import { LOCALE } from "@velto/utils/locale";
import { useEffect, useState } from "react";
import { useMemberNames } from "@/lib/names/use-member-names";
import { ColumnPicker, MemberPicker } from "./column-picker";
import type { LeadFileFacts, LeadFileReader } from "./lead-file-reader";
import { MappingFields } from "./mapping-fields";
import type { UploadLeadsFormProps } from "./upload-leads-form";
import { useMappingProposal } from "./use-mapping-proposal";
import { useStartImport } from "./use-start-import";

interface ReviewLeadsProps extends UploadLeadsFormProps {
  file: LeadFileFacts;
  reader: LeadFileReader;
  onStarted: (csvImportId: string) => void;
}

/** No company has more loan officers: with more names, the column isn't the officers'. */
const MOST_OFFICERS = 200;

/** The last step before the import: what the columns mean, who works the leads, and whether sequences write to them. */
export function ReviewLeads({
  leadProviderSlug,
  organizationMembers,
  activeLeadCreatedSequences,
  file,
  reader,
  onStarted,
}: ReviewLeadsProps) {
  const { isRunning, proposal, error: proposalError } = useMappingProposal(file);
  const [overrides, setOverrides] = useState<ReadonlyMap<string, string[]>>(new Map());
  const [officerColumn, setOfficerColumn] = useState<string>();
  const [officers, setOfficers] = useState<ReadonlyMap<string, string>>(new Map());
  const [campaign, setCampaign] = useState("");
  const [skipSequences, setSkipSequences] = useState(true);
  const [isWarned, setIsWarned] = useState(false);
  const officerValues = useOfficerValues(reader, officerColumn);
  const { start, isStarting, error } = useStartImport(reader, onStarted);

  const mappings = chooseColumns(proposal, overrides);
  const mapping: FileMapping = { mappings, officerColumn, officers: [...officers] };
  const { readyCount, isCounting } = useReadyCount(reader, mapping);

  const shortened = file.shortened.filter(([column]) =>
    mappings.some(({ sourceColumns }) => sourceColumns.includes(column)),
  );
  const unmatched = officerValues.filter((value) => !officers.has(value)).length;
  const isReady =
    !isRunning &&
    !isCounting &&
    readyCount > 0 &&
    officerColumn !== undefined &&
    officerValues.length > 0 &&
    unmatched === 0;
  const startImport = () =>
    void start({ mapping, campaign, readyCount, leadProviderSlug, skipSequenceEnrollment: skipSequences });
  const count = readyCount.toLocaleString(LOCALE);
  const message = error ?? proposalError;

  return (
    <>
      <DialogBody className="flex flex-col gap-6">
        {isRunning && <output className="text-sm text-muted-foreground">Generating Mapping…</output>}
        <MappingFields
          mappings={mappings}
          file={file}
          onChange={(name, columns) => setOverrides(new Map([...overrides, [name, columns]]))}
        />
        <div className="grid gap-5 md:grid-cols-2">
          <Field>
            <FieldLabel>Assigned Loan Officer Column</FieldLabel>
            <ColumnPicker
              columnNames={file.columnNames}
              value={officerColumn}
              onValueChange={(column) => {
                setOfficerColumn(column);
                setOfficers(new Map());
              }}
            />
            <FieldDescription>
              Map every non-empty value to a member. Rows without an officer will be skipped.
            </FieldDescription>
          </Field>
          <Field>
            <FieldLabel>Campaign Override</FieldLabel>
            <Input value={campaign} onValueChange={setCampaign} />
            <FieldDescription>Leave blank to use each row's campaign.</FieldDescription>
          </Field>
        </div>
        <OfficerFields
          values={officerValues}
          members={organizationMembers}
          officers={officers}
          onChange={setOfficers}
        />
        <CheckboxField
          label="Import without sequence enrollment"
          description="Leads are created as Contacted and do not receive sequence messages or dial tasks."
          checked={skipSequences}
          onCheckedChange={setSkipSequences}
        />
      </DialogBody>
      {/* Shown beside the button that it disables, however long the form is. */}
      <div className="mt-4 flex flex-col gap-1">
        <p className="text-sm text-muted-foreground" aria-live="polite">
          {`${count} ready; ${(file.rowCount - readyCount).toLocaleString(LOCALE)} missing required values will be skipped. `}
          {officerColumn === undefined &&
            "Choose the column that says whose leads they are; without one, any with few values, such as the state."}
          {unmatched > 0 && `Map ${unmatched} more loan officer values to import.`}
          {skipSequences
            ? " Leads will be Contacted, without sequence enrollment or dial tasks."
            : " Leads will be New & evaluated against every matching active New lead sequence."}
        </p>
        {shortened.map(([column, cell]) => (
          <p key={column} role="alert" className="text-sm text-destructive-foreground">
            {`A spreadsheet has shortened numbers in "${column}", such as ${cell}. They will be missing. Format the column as text & upload the file again.`}
          </p>
        ))}
        {message && (
          <p role="alert" className="text-sm text-destructive-foreground">
            {message}
          </p>
        )}
      </div>
      <DialogFooter>
        <Button
          disabled={!isReady}
          loading={isStarting}
          onClick={() => (skipSequences ? startImport() : setIsWarned(true))}
        >
          {`Import ${count} leads`}
        </Button>
      </DialogFooter>
      <Alert open={isWarned} onOpenChange={setIsWarned}>
        <AlertTitle>{`Allow sequence enrollment for ${count} leads?`}</AlertTitle>
        <AlertDescription>{warningOf(activeLeadCreatedSequences.map(({ name }) => name))}</AlertDescription>
        <AlertActions>
          <Button
            variant="destructive"
            loading={isStarting}
            onClick={() => {
              setIsWarned(false);
              startImport();
            }}
          >
            Import and allow enrollment
          </Button>
          <AlertClose render={<Button variant="ghost" />}>Cancel</AlertClose>
        </AlertActions>
      </Alert>
    </>
  );
}

const warningOf = (sequences: readonly string[]): string =>
  `These leads will be created as New and evaluated against ${sequences.length} active New lead sequences${
    sequences.length > 0 ? `: ${sequences.join(", ")}` : ""
  }. Matching leads may immediately receive SMS, email, or calls.`;

interface OfficerFieldsProps {
  values: readonly string[];
  members: UploadLeadsFormProps["organizationMembers"];
  officers: ReadonlyMap<string, string>;
  onChange: (officers: ReadonlyMap<string, string>) => void;
}

/** The member for each name in the officers' column. */
function OfficerFields({ values, members, officers, onChange }: OfficerFieldsProps) {
  const nameOf = useMemberNames();
  const options = members.filter(worksHere).map(({ _id, fullName, user }) => ({
    value: _id,
    label: nameOf(_id, fullName || `${user.firstName} ${user.lastName}`.trim()),
  }));
  if (values.length === 0) return null;
  if (values.length > MOST_OFFICERS)
    return (
      <p role="alert" className="text-sm text-destructive-foreground">
        {`This column has ${values.length.toLocaleString(LOCALE)} different values. Choose the one that names loan officers.`}
      </p>
    );
  return (
    <div className="grid gap-5 md:grid-cols-3">
      {values.map((value) => (
        <Field key={value} className="min-w-0">
          <FieldLabel className="max-w-full truncate">{value}</FieldLabel>
          <MemberPicker
            members={options}
            value={officers.get(value)}
            onValueChange={(membershipId) => {
              const next = new Map(officers);
              if (membershipId === undefined) next.delete(value);
              else next.set(value, membershipId);
              onChange(next);
            }}
          />
        </Field>
      ))}
    </div>
  );
}

const NONE: readonly string[] = [];

function useOfficerValues(reader: LeadFileReader, column: string | undefined): readonly string[] {
  const [found, setFound] = useState<{ column: string; values: readonly string[] }>();
  useEffect(() => {
    if (column !== undefined) void reader.officers(column).then((values) => setFound({ column, values }));
  }, [reader, column]);
  return found?.column === column ? (found?.values ?? NONE) : NONE;
}

/** How many leads can be imported with the present choices. The previous count is shown while it is computed. */
function useReadyCount(reader: LeadFileReader, mapping: FileMapping) {
  const key = JSON.stringify([
    mapping.mappings.map(({ sourceColumns, transforms }) => [sourceColumns, transforms]),
    mapping.officerColumn,
    mapping.officers,
  ]);
  const [counted, setCounted] = useState({ key: "", count: 0 });
  useEffect(() => {
    let isCurrent = true;
    void reader.count(mapping).then((count) => {
      if (isCurrent) setCounted({ key, count });
    });
    return () => void (isCurrent = false);
    // The key says all that the mapping says.
    // oxlint-disable-next-line react/exhaustive-deps
  }, [reader, key]);
  return { readyCount: counted.count, isCounting: counted.key !== key };
}
