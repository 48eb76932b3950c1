import { Alert, AlertActions, AlertDescription, AlertTitle } from "@velto/ui/components/alert";
import { Button } from "@velto/ui/components/button";
import { useState } from "react";

interface RemoveDocumentDialogProps {
  /** The uploaded file's name. Open while there is one. */
  name: string | undefined;
  onClose: () => void;
  onRemove: () => void;
}

export function RemoveDocumentDialog({ name, onClose, onRemove }: RemoveDocumentDialogProps) {
  // While the dialog fades out it still names the file.
  const [shown, setShown] = useState(name);
  if (name !== undefined && name !== shown) setShown(name);
  return (
    <Alert size="sm" noClose open={name !== undefined} onOpenChange={(open) => !open && onClose()}>
      <AlertTitle>Remove {shown}?</AlertTitle>
      <AlertDescription>
        The file goes for good, with every document that was found in it and the comments on them.
      </AlertDescription>
      <AlertActions>
        <Button
          variant="destructive"
          onClick={() => {
            onClose();
            onRemove();
          }}
        >
          Remove
        </Button>
        <Button variant="outline" onClick={onClose}>
          Keep
        </Button>
      </AlertActions>
    </Alert>
  );
}
