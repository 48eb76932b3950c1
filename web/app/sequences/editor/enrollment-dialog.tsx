import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import {
  Combobox,
  ComboboxEmpty,
  ComboboxInput,
  ComboboxItem,
  ComboboxList,
  ComboboxPopup,
  ComboboxTrigger,
} from "@velto/ui/components/combobox";
import { DialogBody, DialogFooter } from "@velto/ui/components/dialog";
import { Field, FieldLabel } from "@velto/ui/components/field";
import { SelectButton } from "@velto/ui/components/select";
import type { FunctionReturnType } from "convex/server";
import { useState } from "react";
import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { DialogForm } from "@/components/form/dialog-form";
import { usePaginatedQuery } from "@/lib/data/paginated-queries";

type Loan = FunctionReturnType<typeof api.loans.search>["page"][number];

const PAGE = 10;
const labelOf = ({ identifier, borrowerName }: Loan) => `${identifier} ${borrowerName}`.trim();

interface ChosenLoan {
  loanId: string;
  loanLabel: string;
}

/** Chooses a loan for a sequence. It closes at once: the runs show what becomes of it. */
export const openEnrollLoan = (onEnroll: (loan: ChosenLoan) => void) =>
  globalDialog.openWithPayload({
    title: "Enroll Loan",
    size: "sm",
    content: <EnrollmentForm onEnroll={onEnroll} />,
  });

function EnrollmentForm({ onEnroll }: { onEnroll: (loan: ChosenLoan) => void }) {
  const [typed, setTyped] = useState("");
  const [loan, setLoan] = useState<Loan | null>(null);
  const searchQuery = typed.trim();
  const { results, status, loadMore } = usePaginatedQuery(api.loans.search, searchQuery ? { searchQuery } : "skip", {
    initialNumItems: PAGE,
  });
  const loans = searchQuery ? results : [];
  const isSearching = searchQuery !== "" && status === "LoadingFirstPage";
  const nothing = !searchQuery ? "Search Loans…" : isSearching ? "Searching…" : "No Loans";
  const submit = () => {
    if (!loan) return;
    globalDialog.close();
    onEnroll({ loanId: loan._id, loanLabel: labelOf(loan) });
  };
  return (
    <DialogForm onSubmit={submit}>
      <DialogBody>
        <Field>
          <FieldLabel>Loan</FieldLabel>
          <Combobox
            items={loans}
            filter={null}
            isSearching={isSearching}
            value={loan}
            onValueChange={setLoan}
            inputValue={typed}
            onInputValueChange={setTyped}
            itemToStringLabel={labelOf}
            isItemEqualToValue={(one: Loan, other: Loan) => one._id === other._id}
          >
            <ComboboxTrigger render={<SelectButton aria-label="Loan" className="w-full" />}>
              {loan ? labelOf(loan) : <span className="text-muted-foreground">Select Loan…</span>}
            </ComboboxTrigger>
            <ComboboxPopup>
              <ComboboxInput showTrigger={false} aria-label="Search Loans" placeholder="Search Loans…" />
              <ComboboxEmpty>{nothing}</ComboboxEmpty>
              <ComboboxList>
                {(each: Loan) => (
                  <ComboboxItem key={each._id} value={each}>
                    {labelOf(each)}
                  </ComboboxItem>
                )}
              </ComboboxList>
              {searchQuery && (status === "CanLoadMore" || status === "LoadingMore") && (
                <Button
                  variant="ghost"
                  size="sm"
                  className="m-1"
                  disabled={status === "LoadingMore"}
                  onClick={() => loadMore(PAGE)}
                >
                  Load More
                </Button>
              )}
            </ComboboxPopup>
          </Combobox>
        </Field>
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={() => globalDialog.close()}>
          Cancel
        </Button>
        <Button type="submit" disabled={!loan}>
          Enroll Loan
        </Button>
      </DialogFooter>
    </DialogForm>
  );
}
