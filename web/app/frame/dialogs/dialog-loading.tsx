import { DialogBody } from "@velto/ui/components/dialog";
import { Spinner } from "@velto/ui/components/spinner";

/** Stands in the dialog until its content is loaded. */
export function DialogLoading() {
  return (
    <DialogBody className="grid h-48 place-items-center">
      <Spinner />
    </DialogBody>
  );
}
