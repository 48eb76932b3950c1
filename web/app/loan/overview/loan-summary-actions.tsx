import { api } from "@velto/backend/convex/_generated/api";
import { worksHere } from "@velto/definitions/rights";
import { stateItems } from "@velto/definitions/us-states";
import { LOAN_STAGE_LABELS, LOAN_STATE_LABELS, type LoanStage, type LoanState } from "@velto/loan/loan-lifecycle";
import { Avatar, AvatarFallback } from "@velto/ui/components/avatar";
import { ApiAggregate16 } from "@velto/ui/components/icons/16px/api-aggregate";
import { MapPin16 } from "@velto/ui/components/icons/16px/map-pin";
import type { FunctionArgs } from "convex/server";
import { LoanStageIcon, LoanStateIcon } from "@/app/pipeline/entry/lifecycle-icons";
import { OptionPicker, type PickerOption } from "@/components/inputs/option-picker";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { cssColor } from "@/lib/names/member-color";
import { useMemberNames } from "@/lib/names/use-member-names";
import { patchLoan } from "@/lib/records/patch-loan";
import { useUpdateLoanProperty } from "../real-estate/use-update-loan-property";
import { LoanOfficerAvatar, loanOfficerName } from "./loan-officer-avatar";

type WorkspaceChange = Omit<FunctionArgs<typeof api.loans.updateWorkspace>, "loanId">;

const stageOptions = (Object.keys(LOAN_STAGE_LABELS) as LoanStage[]).map((value) => ({
  value,
  label: LOAN_STAGE_LABELS[value],
  icon: <LoanStageIcon stage={value} />,
}));
const lifecycleStateOptions = (Object.keys(LOAN_STATE_LABELS) as LoanState[]).map((value) => ({
  value,
  label: LOAN_STATE_LABELS[value],
  icon: <LoanStateIcon state={value} />,
}));
const propertyStateOptions = stateItems.map((state) => ({
  ...state,
  icon: (
    <Avatar aria-hidden="true" color="gray" className="size-5">
      <AvatarFallback>{state.value.toUpperCase()}</AvatarFallback>
    </Avatar>
  ),
}));

export const LeadSourceIcon = ({ color = "gray" }: { color?: string }) => (
  <ApiAggregate16 aria-hidden="true" style={{ color: cssColor(color) }} />
);

function SummaryAction<Option extends PickerOption>(props: Parameters<typeof OptionPicker<Option>>[0]) {
  return <OptionPicker {...props} />;
}

/** Where the loan stands and who works it, each changed by one pick. */
export function LoanSummaryActions() {
  const { loan, assignedLoanOfficer, leadProvider } = useFastQuery(api.loans.workspace);
  const members = useFastQuery(api.organizationMemberships.list, {});
  const nameOf = useMemberNames();
  const sources = useFastQuery(api.leadProviders.list, {});
  const saveLoan = useSave(api.loans.updateWorkspace, {
    title: "Couldn't Update Loan",
    advice: "Try saving your change again.",
    shown: () => loan,
    show: (store, { loanId, leadSourceId, ...change }) =>
      patchLoan(store, loanId, {
        ...change,
        ...(leadSourceId && { acquisition: { receivedAt: loan.receivedAt, ...loan.acquisition, leadSourceId } }),
      }),
  });
  const { updateProperty } = useUpdateLoanProperty({
    title: "Couldn't Update Property",
    advice: "Try saving the state again.",
  });
  const change = (changed: WorkspaceChange) => void saveLoan({ loanId: loan._id, ...changed });
  const { subjectProperty, subjectPropertyId } = loan;
  const propertyState = subjectProperty?.state;
  const placeholder = (label: string) => `Search ${label.toLowerCase()}…`;

  return (
    <div className="-ml-2.5 flex flex-wrap items-center gap-0.5">
      <SummaryAction
        label="Stage"
        placeholder={placeholder("Stage")}
        options={stageOptions}
        value={loan.stage}
        onValueChange={(stage) => change({ stage })}
      >
        <LoanStageIcon stage={loan.stage} />
        {LOAN_STAGE_LABELS[loan.stage]}
      </SummaryAction>
      <SummaryAction
        label="State"
        placeholder={placeholder("State")}
        options={lifecycleStateOptions.filter(({ value }) => value !== "completed" || loan.stage === "postClosing")}
        value={loan.state}
        onValueChange={(state) => change({ state })}
      >
        <LoanStateIcon state={loan.state} />
        {LOAN_STATE_LABELS[loan.state]}
      </SummaryAction>
      <SummaryAction
        label="Assigned loan officer"
        placeholder={placeholder("Assigned loan officer")}
        options={members.filter(worksHere).map((member) => ({
          value: member._id,
          label: nameOf(member._id, loanOfficerName(member)),
          icon: <LoanOfficerAvatar member={member} />,
        }))}
        value={loan.assignedLoanOfficerId}
        onValueChange={(assignedLoanOfficerId) => change({ assignedLoanOfficerId })}
      >
        <LoanOfficerAvatar member={assignedLoanOfficer} />
        <span className="max-w-40 truncate">
          {nameOf(assignedLoanOfficer?._id, loanOfficerName(assignedLoanOfficer))}
        </span>
      </SummaryAction>
      <SummaryAction
        label="Property state"
        placeholder={placeholder("Property state")}
        options={propertyStateOptions}
        value={propertyState || undefined}
        onValueChange={(state) => {
          if (subjectPropertyId) void updateProperty({ id: subjectPropertyId, update: { state } });
        }}
      >
        <MapPin16 />
        {propertyStateOptions.find(({ value }) => value === propertyState)?.label ?? "Property state"}
      </SummaryAction>
      <SummaryAction
        label="Lead source"
        placeholder={placeholder("Lead source")}
        options={sources.map(({ _id, name, color }) => ({
          value: _id,
          label: name,
          icon: <LeadSourceIcon color={color} />,
        }))}
        value={loan.leadSourceId}
        onValueChange={(leadSourceId) => change({ leadSourceId })}
      >
        <LeadSourceIcon color={leadProvider?.color} />
        <span className="max-w-40 truncate">{leadProvider?.name ?? "Lead source"}</span>
      </SummaryAction>
    </div>
  );
}
