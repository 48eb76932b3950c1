import { MarginRuleForm } from "./margin-rule-form";
import { type MarginRuleRow, useInsertMarginRule, useUpdateMarginRule } from "./margin-rule-writes";

export function NewMarginRuleModal() {
  const { insertMarginRule } = useInsertMarginRule();
  return <MarginRuleForm onSave={async (rule) => (await insertMarginRule(rule)) !== undefined} />;
}

/** Doesn't change the rule's title or its switch. */
export function EditMarginRuleModal({ marginRule }: { marginRule: MarginRuleRow }) {
  const { updateMarginRule } = useUpdateMarginRule(undefined, marginRule);
  return (
    <MarginRuleForm
      initialRule={marginRule}
      onSave={async ({ action, conditions }) =>
        (await updateMarginRule({ id: marginRule._id, update: { action, conditions } })) !== undefined
      }
    />
  );
}
