import { prebuiltConditions, type PrebuiltConditionCode } from "@velto/conditions/templates";
import { Button } from "@velto/ui/components/button";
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
import { CanvasProvider } from "@/components/canvas/canvas";
import { Show } from "@/lib/rights/show";
import { cb } from "../flow/build-flow";
import { ConditionFlow } from "../flow/condition-flow";
import { UseTemplatePanel } from "./use-template-panel";

/** A library template before it is copied. */
export function TemplatePreview({
  templateCode,
  onClose,
}: {
  templateCode: PrebuiltConditionCode;
  onClose: () => void;
}) {
  const { name, description, fulfillment } = prebuiltConditions[templateCode];
  return (
    <Dialog defaultOpen onOpenChange={(open) => !open && onClose()}>
      <DialogPopup size="4xl" noClose className="h-[80dvh]">
        <DialogHeader className="flex-row items-center justify-between">
          <DialogTitle className="pe-0">{name}</DialogTitle>
          <DialogClose render={<Button variant="ghost" size="icon-sm" aria-label="Close template preview" />}>
            <Cross />
          </DialogClose>
        </DialogHeader>
        <DialogDescription className="sr-only">{description}</DialogDescription>
        <DialogBody
          scrollable={false}
          className="-mb-4 flex-1 overflow-hidden border-t p-0 mt-3 [scrollbar-gutter:auto]"
        >
          <CanvasProvider>
            <ConditionFlow {...cb.buildFlow(fulfillment)} isInteractive>
              <Show when="mayManageCompany">
                <UseTemplatePanel templateCode={templateCode} />
              </Show>
            </ConditionFlow>
          </CanvasProvider>
        </DialogBody>
      </DialogPopup>
    </Dialog>
  );
}
