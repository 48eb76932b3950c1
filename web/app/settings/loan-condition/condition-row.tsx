import { Button } from "@velto/ui/components/button";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { SquareBehindSquare16 } from "@velto/ui/components/icons/16px/square-behind-square";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { cn } from "@velto/ui/lib/parts/cn";
import { useIsPresent } from "motion/react";
import * as motion from "motion/react-client";
import type { ComponentProps, ComponentType, ReactNode } from "react";
import { type ConditionDraft, testsPresence, withField, withOperator } from "./condition-draft";
import { LoanConditionItemField, LoanConditionItemOperator, LoanConditionItemValue } from "./condition-pickers";
import { EvaluatedField } from "./evaluated-field";

/** Columns that all rows share: conjunction, field, operator, value and the row's buttons. */
export const LoanConditions = ({ className, ...props }: ComponentProps<"div">) => (
  <div
    className={cn(
      "grid grid-cols-[3rem_12rem_8.5rem_minmax(0,1fr)_auto] gap-x-2 max-md:grid-cols-[auto_minmax(0,4fr)_minmax(0,3fr)_minmax(0,3fr)_auto]",
      className,
    )}
    {...props}
  />
);

interface LoanConditionItemProps {
  conjunction?: ReactNode;
  className?: string;
  busy?: boolean;
  children: ReactNode;
}

/** One row; its first cell says how it joins the others. */
export function LoanConditionItem({ conjunction = "When", className, busy, children }: LoanConditionItemProps) {
  return (
    <div
      data-slot="loan-condition"
      aria-busy={busy || undefined}
      className={cn("col-span-full grid grid-cols-subgrid items-center", className)}
    >
      <span className="text-end text-xs text-muted-foreground">{conjunction}</span>
      {children}
    </div>
  );
}

const SHOWN = { height: "auto", marginBottom: "1rem", transitionEnd: { overflow: "visible" } };
const GONE = { height: 0, marginBottom: 0, overflow: "clip" };

/** Expands into place and collapses when removed; the surrounding editor sets the duration. */
export function AnimatedConditionRow(props: LoanConditionItemProps) {
  const isPresent = useIsPresent();
  return (
    <motion.div
      inert={!isPresent}
      aria-hidden={!isPresent}
      className="col-span-full grid grid-cols-subgrid"
      initial={GONE}
      animate={SHOWN}
      exit={GONE}
    >
      <motion.div
        className="col-span-full grid grid-cols-subgrid"
        initial={{ opacity: 0, y: -4 }}
        animate={{ opacity: 1, y: 0 }}
        exit={{ opacity: 0, y: -4 }}
      >
        <LoanConditionItem {...props} />
      </motion.div>
    </motion.div>
  );
}

interface RuleConditionRowProps {
  draft: ConditionDraft;
  className?: string;
  evaluationId?: string;
  index: number;
  fieldLoading?: boolean;
  operatorLoading?: boolean;
  valueLoading?: boolean;
  update: (draft: ConditionDraft) => void;
  onInsert: () => void;
  onDuplicate: () => void;
  onDelete: () => void;
}

/** A condition with its controls. */
export function RuleConditionRow({
  draft,
  className,
  evaluationId = draft.key,
  index,
  fieldLoading = false,
  operatorLoading = false,
  valueLoading = false,
  update,
  onInsert,
  onDuplicate,
  onDelete,
}: RuleConditionRowProps) {
  const { field, operator, values } = draft;
  const place = index + 1;
  return (
    <AnimatedConditionRow
      conjunction={index === 0 ? "When" : "And"}
      className={className}
      busy={fieldLoading || operatorLoading}
    >
      <EvaluatedField name={`${evaluationId}.field`} loading={fieldLoading}>
        <LoanConditionItemField value={field} onValueChange={(next) => update(withField(draft, next))} />
      </EvaluatedField>
      {(field || fieldLoading || operatorLoading) && (
        <EvaluatedField name={`${evaluationId}.operator`} loading={operatorLoading}>
          <LoanConditionItemOperator
            field={field ?? "loan.amount"}
            disabled={!field}
            value={operator}
            onValueChange={(next) => update(withOperator(draft, next))}
          />
        </EvaluatedField>
      )}
      {(valueLoading || (field && operator && !testsPresence(operator))) && (
        <EvaluatedField name={`${evaluationId}.value`} loading={valueLoading}>
          <LoanConditionItemValue
            key={`${field} ${operator}`}
            field={field ?? "loan.amount"}
            operator={operator ?? "eq"}
            values={values}
            onValueChange={(next) => update({ ...draft, values: next })}
          />
        </EvaluatedField>
      )}
      <div className="col-start-5 flex">
        <RowButton tip="Add a condition" icon={Plus} aria-label={`Add Condition After ${place}`} onClick={onInsert} />
        <RowButton
          tip="Duplicate"
          icon={SquareBehindSquare16}
          aria-label={`Duplicate Condition ${place}`}
          onClick={onDuplicate}
        />
        <RowButton tip="Delete" icon={Cross} aria-label={`Delete Condition ${place}`} onClick={onDelete} />
      </div>
    </AnimatedConditionRow>
  );
}

interface RowButtonProps extends Pick<ComponentProps<"button">, "onClick" | "aria-label"> {
  tip: string;
  icon: ComponentType;
}

const RowButton = ({ tip, icon: Icon, ...props }: RowButtonProps) => (
  <Tip>
    <TipTrigger render={<Button variant="ghost" size="icon-sm" {...props} />}>
      <Icon />
    </TipTrigger>
    <TipPopup>{tip}</TipPopup>
  </Tip>
);
