import { getDocumentOptions, getDocumentOptionValue } from "@velto/conditions/document-options";
import type { DocumentOption } from "@velto/documents/supporting-documents/types";
import { Button } from "@velto/ui/components/button";
import { ChoiceBox } from "@velto/ui/components/choice-box";
import {
  Dialog,
  DialogBody,
  DialogClose,
  DialogDescription,
  DialogHeader,
  DialogPopup,
  DialogTitle,
} from "@velto/ui/components/dialog";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { Pencil } from "@velto/ui/components/icons/16px/pencil";
import { Refusal } from "@velto/ui/components/refusal";
import { useId, useState } from "react";
import { Link } from "@/lib/navigation/link";
import { GUIDELINES_ADDRESS } from "@/lib/public-addresses";
import type { ConditionTemplateStepRecord } from "../template-writes";

interface NodeControlsProps {
  step: ConditionTemplateStepRecord;
  error: string | null;
  disabled: boolean;
  onOptionValueChange: (step: ConditionTemplateStepRecord, key: string, value: string | number) => void;
}

/** What a step asks for, with its settings. */
export function StepDialog({
  step,
  onClose,
  ...controls
}: Omit<NodeControlsProps, "step"> & { step: NodeControlsProps["step"] | undefined; onClose: () => void }) {
  // The dialog keeps its content until it has faded out.
  const [shown, setShown] = useState(step);
  if (step && step !== shown) setShown(step);
  return (
    <Dialog open={step !== undefined} onOpenChange={(open) => !open && onClose()}>
      <DialogPopup size="sm" noClose>
        {shown && <NodeControls step={shown} {...controls} />}
      </DialogPopup>
    </Dialog>
  );
}

function NodeControls({ step, error, disabled, onOptionValueChange }: NodeControlsProps) {
  return (
    <>
      <DialogHeader className="flex-row items-start gap-3">
        <Pencil className="mt-1 size-4 shrink-0 text-muted-foreground" />
        <div className="flex min-w-0 flex-1 flex-col gap-1">
          <DialogTitle className="pe-0">{step.title ?? step.data.type}</DialogTitle>
          {step.description && <DialogDescription>{step.description}</DialogDescription>}
        </div>
        <DialogClose render={<Button variant="ghost" size="icon-sm" aria-label="Close document options" />}>
          <Cross />
        </DialogClose>
      </DialogHeader>
      <DialogBody data-keeps-itself className="flex flex-col gap-4">
        {getDocumentOptions(step).map((option) => (
          <DocumentOptionControl
            key={option.key}
            option={option}
            value={getDocumentOptionValue(step, option.key)}
            disabled={disabled}
            onValueChange={(value) => onOptionValueChange(step, option.key, value)}
          />
        ))}
        <Refusal>{error}</Refusal>
        <p className="text-xs text-muted-foreground">
          Visit the{" "}
          <Link href={GUIDELINES_ADDRESS} target="_blank" rel="noopener noreferrer" className="underline">
            Official Guidelines
          </Link>{" "}
          to learn more about document requirements per-product.
        </p>
      </DialogBody>
    </>
  );
}

interface DocumentOptionControlProps {
  option: DocumentOption;
  value: string | number | undefined;
  disabled: boolean;
  onValueChange: (value: string) => void;
}

function DocumentOptionControl({ option, value, disabled, onValueChange }: DocumentOptionControlProps) {
  const labelId = useId();
  if (option.type !== "select") return null;
  const isOffered = option.choices.some((choice) => choice.value === value);
  return (
    <div className="flex flex-col gap-2">
      <div id={labelId} className="text-sm font-medium">
        {option.label}
      </div>
      <ChoiceBox.Root
        aria-labelledby={labelId}
        className="gap-2!"
        value={isOffered ? value : option.defaultValue}
        onValueChange={(next) => onValueChange(String(next))}
      >
        {option.choices.map((choice) => (
          <ChoiceBox.Item key={choice.value} value={choice.value} disabled={disabled}>
            <ChoiceBox.Label>{choice.label}</ChoiceBox.Label>
            {choice.description && <ChoiceBox.Description>{choice.description}</ChoiceBox.Description>}
          </ChoiceBox.Item>
        ))}
      </ChoiceBox.Root>
    </div>
  );
}
