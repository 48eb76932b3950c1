import type { api } from "@velto/backend/convex/_generated/api";
import { DialogBody } from "@velto/ui/components/dialog";
import { DropZone } from "@velto/ui/components/file-drop";
import { Spinner } from "@velto/ui/components/spinner";
import type { FunctionReturnType } from "convex/server";
import { useEffect, useRef, useState } from "react";
import { CsvImportProgress } from "./csv-import-progress";
import { type LeadFileFacts, LeadFileReader, UnreadableFile } from "./lead-file-reader";
import { ReviewLeads } from "./review-leads";

export interface UploadLeadsFormProps {
  leadProviderName: string;
  leadProviderSlug: string;
  organizationMembers: FunctionReturnType<typeof api.organizationMemberships.list>;
  /** Active sequences that write to each new lead. */
  activeLeadCreatedSequences: FunctionReturnType<typeof api.sequences.listActiveLeadCreatedForImport>;
  onDone: () => void;
}

type State =
  | { step: "choosing"; error?: string }
  | { step: "reading" }
  | { step: "reviewing"; file: LeadFileFacts; reader: LeadFileReader }
  | { step: "importing"; csvImportId: string };

const UNREADABLE = "Couldn't read the CSV. Try uploading it again.";

/** Imports leads from a file with any columns: choose the file, check what its columns mean, follow the import. */
export function UploadLeadsForm(props: UploadLeadsFormProps) {
  const [state, setState] = useState<State>({ step: "choosing" });
  const reader = useRef<LeadFileReader>(undefined);
  useEffect(() => () => reader.current?.close(), []);

  const read = async ([file]: File[]) => {
    if (!file) return;
    setState({ step: "reading" });
    const current = (reader.current ??= new LeadFileReader());
    try {
      setState({ step: "reviewing", file: await current.read(file), reader: current });
    } catch (error) {
      setState({ step: "choosing", error: (error instanceof UnreadableFile && error.message) || UNREADABLE });
    }
  };
  switch (state.step) {
    case "choosing":
      return (
        // A refused file is nothing that closing would lose.
        <DialogBody data-keeps-itself="" className="flex flex-col gap-3">
          <DropZone accept={{ "text/csv": [".csv"] }} onDropAccepted={(files) => void read(files)} />
          {state.error && (
            <p role="alert" className="text-sm text-destructive-foreground">
              {state.error}
            </p>
          )}
        </DialogBody>
      );
    case "reading":
      return (
        <DialogBody>
          <output className="flex h-32 items-center justify-center gap-2 text-muted-foreground">
            <Spinner aria-hidden="true" />
            Reading CSV…
          </output>
        </DialogBody>
      );
    case "reviewing":
      return (
        <ReviewLeads
          {...props}
          file={state.file}
          reader={state.reader}
          onStarted={(csvImportId) => setState({ step: "importing", csvImportId })}
        />
      );
    case "importing":
      return <CsvImportProgress csvImportId={state.csvImportId} onDone={props.onDone} />;
    default:
      return state satisfies never;
  }
}
