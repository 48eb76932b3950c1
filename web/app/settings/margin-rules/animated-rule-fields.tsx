import { AnimatePresence, useIsPresent } from "motion/react";
import * as motion from "motion/react-client";
import { AddCondition } from "../loan-condition/add-condition";
import { type ConditionDraft, testsPresence } from "../loan-condition/condition-draft";
import { LoanConditions, RuleConditionRow } from "../loan-condition/condition-row";
import { type ActionDraft, MarginRuleAction } from "./margin-rule-action";

export interface RuleRow {
  draft: ConditionDraft;
  fieldLoading: boolean;
  operatorLoading: boolean;
}

interface AnimatedRuleFieldsProps {
  rows: readonly RuleRow[];
  action: ActionDraft;
  loading: Record<keyof ActionDraft, boolean>;
  /** A rule without conditions applies to all loans. */
  canBeEmpty: boolean;
  onActionChange: (change: Partial<ActionDraft>) => void;
  onUpdate: (draft: ConditionDraft) => void;
  onInsert: (below?: string) => void;
  onDuplicate: (draft: ConditionDraft) => void;
  onDelete: (key: string) => void;
}

const HIDDEN = { height: 0, marginTop: 0, opacity: 0, filter: "blur(10px)" };
const SHOWN = {
  height: "auto",
  marginTop: "1rem",
  opacity: 1,
  y: 0,
  filter: "blur(0px)",
  transitionEnd: { filter: "none" },
};

/** A rule's conditions and its action. */
export function AnimatedRuleFields({
  rows,
  action,
  loading,
  canBeEmpty,
  onActionChange,
  onUpdate,
  onInsert,
  onDuplicate,
  onDelete,
}: AnimatedRuleFieldsProps) {
  const isPresent = useIsPresent();
  return (
    <motion.div
      inert={!isPresent}
      aria-hidden={!isPresent}
      initial={{ ...HIDDEN, y: "4rem" }}
      // Nothing stands above the fields of a stored rule.
      animate={canBeEmpty ? { ...SHOWN, marginTop: 0 } : SHOWN}
      exit={HIDDEN}
    >
      {canBeEmpty && rows.length === 0 && <AddCondition className="mb-4" onAdd={onInsert} />}
      <LoanConditions>
        <AnimatePresence initial={false}>
          {rows.map(({ draft, fieldLoading, operatorLoading }, index) => (
            <RuleConditionRow
              key={draft.key}
              draft={draft}
              index={index}
              fieldLoading={fieldLoading}
              operatorLoading={operatorLoading}
              valueLoading={(fieldLoading || operatorLoading) && !testsPresence(draft.operator)}
              update={onUpdate}
              onInsert={() => onInsert(draft.key)}
              onDuplicate={() => onDuplicate(draft)}
              onDelete={() => onDelete(draft.key)}
            />
          ))}
        </AnimatePresence>
        <MarginRuleAction action={action} loading={loading} onChange={onActionChange} />
      </LoanConditions>
    </motion.div>
  );
}
