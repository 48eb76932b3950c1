import { Dialog, DialogDescription, DialogHeader, DialogPopup, DialogTitle } from "@velto/ui/components/dialog";
import { DialogLoading } from "@/app/frame/dialogs/dialog-loading";
import { dynamic } from "@/lib/navigation/dynamic";
import type { UploadLeadsFormProps } from "./upload-leads-form";

const UploadLeadsForm = dynamic(async () => (await import("./upload-leads-form")).UploadLeadsForm, {
  loading: DialogLoading,
});

type UploadLeadsDialogProps = Omit<UploadLeadsFormProps, "onDone"> & {
  open: boolean;
  onOpenChange: (open: boolean) => void;
};

export function UploadLeadsDialog({ open, onOpenChange, ...props }: UploadLeadsDialogProps) {
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogPopup size="5xl">
        <DialogHeader>
          <DialogTitle>Upload Leads</DialogTitle>
          <DialogDescription>{`Upload a CSV to add leads for ${props.leadProviderName}.`}</DialogDescription>
        </DialogHeader>
        <UploadLeadsForm {...props} onDone={() => onOpenChange(false)} />
      </DialogPopup>
    </Dialog>
  );
}
