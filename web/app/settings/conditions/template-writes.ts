import { api } from "@velto/backend/convex/_generated/api";
import type { Doc, Id } from "@velto/backend/convex/_generated/dataModel";
import { withOptionValue } from "@velto/conditions/document-options";
import { changeManualReview } from "@velto/conditions/manual-review-change";
import { copyPrebuiltCondition, isPrebuiltConditionCode } from "@velto/conditions/stored-template";
import type { OptimisticLocalStore } from "convex/browser";
import type { FunctionArgs } from "convex/server";
import { recordPatcher, within } from "@/lib/records/record-patcher";

export type ConditionTemplateRecord = Doc<"conditionTemplates">;
export type ConditionTemplateStepRecord = Doc<"conditionTemplateSteps">;

type Args<Name extends keyof typeof api.conditionTemplates> = FunctionArgs<(typeof api.conditionTemplates)[Name]>;

export const patchTemplate = recordPatcher<ConditionTemplateRecord>(
  within(api.conditionTemplates.list),
  within(api.conditionTemplates.get, "conditionTemplate"),
);
const patchStep = recordPatcher<ConditionTemplateStepRecord>(within(api.conditionTemplates.get, "steps"));

export function optimisticallyCopyTemplate(
  store: OptimisticLocalStore,
  { template: code }: Args<"use">,
  pendingId: string,
): void {
  if (!isPrebuiltConditionCode(code)) return;
  const row = {
    ...copyPrebuiltCondition(code).template,
    _id: pendingId as Id<"conditionTemplates">,
    _creationTime: Date.now(),
    orgId: "" as Id<"organizations">,
  } satisfies ConditionTemplateRecord;
  for (const { args, value } of store.getAllQueries(api.conditionTemplates.list)) {
    if (!value || args.paginationOpts.cursor !== null) continue;
    store.setQuery(api.conditionTemplates.list, args, { ...value, page: [row, ...value.page] });
  }
}

export function optimisticallySetManualReview(
  store: OptimisticLocalStore,
  { id, ...wish }: Args<"setManualReview">,
  pendingId: string,
): void {
  const shown = store.getQuery(api.conditionTemplates.get, { id });
  if (!shown) return;
  const { conditionTemplate, steps } = shown;
  const change = changeManualReview({ fulfillment: conditionTemplate.fulfillment, steps }, wish);
  if (change.type === "none" || change.type === "refused") return;
  if (change.type === "update") return patchStep(store, change.step._id, { data: change.data });
  const added =
    change.type === "add"
      ? [
          {
            ...change.step,
            _id: pendingId as Id<"conditionTemplateSteps">,
            _creationTime: Date.now(),
            conditionTemplateId: conditionTemplate._id,
          } as ConditionTemplateStepRecord,
        ]
      : [];
  const removed = change.type === "remove" ? change.step : undefined;
  patchTemplate(store, conditionTemplate._id, { fulfillment: change.fulfillment });
  const { conditionTemplate: patched } = store.getQuery(api.conditionTemplates.get, { id })!;
  store.setQuery(
    api.conditionTemplates.get,
    { id },
    { conditionTemplate: patched, steps: [...steps.filter((step) => step !== removed), ...added] },
  );
}

export const optimisticallySetGatePolicy = (
  store: OptimisticLocalStore,
  { id, gatePolicy }: Args<"setGatePolicy">,
): void => patchTemplate(store, id, { gatePolicy });

export const optimisticallyUpdateStepOptionValue = (
  store: OptimisticLocalStore,
  { id, key, value }: Args<"updateStepOptionValue">,
): void => patchStep(store, id, (step) => ({ ...step, data: withOptionValue(step.data, key, value) }));

export function optimisticallyRemoveTemplate(store: OptimisticLocalStore, { id }: Args<"remove">): void {
  store.setQuery(api.conditionTemplates.get, { id }, null);
  patchTemplate(store, id, null);
}
