import {
  Attachment,
  AttachmentAction,
  AttachmentActions,
  AttachmentContent,
  AttachmentGroup,
  AttachmentMedia,
  AttachmentTitle,
} from "@velto/ui/components/attachment";
import { Cross } from "@velto/ui/components/icons/16px/cross";
import { Paperclip16 } from "@velto/ui/components/icons/16px/paperclip";
import { leaveFocus } from "@velto/ui/lib/pointer/double-click";
import { Image } from "@/components/layout/image";

export interface ComposerFile {
  id: string;
  filename: string;
  mediaType: string;
  url: string;
}

interface AttachmentChipsProps {
  files: readonly ComposerFile[];
  disabled: boolean;
  onRemove: (file: ComposerFile) => void;
}

export function AttachmentChips({ files, disabled, onRemove }: AttachmentChipsProps) {
  if (files.length === 0) return null;
  return (
    <AttachmentGroup className="px-3 pt-3">
      {files.map((file) => (
        <Attachment key={file.id} size="sm" className="max-w-64">
          {file.mediaType.startsWith("image/") && file.url ? (
            <AttachmentMedia variant="image">
              <Image src={file.url} alt="" priority />
            </AttachmentMedia>
          ) : (
            <AttachmentMedia>
              <Paperclip16 aria-hidden="true" />
            </AttachmentMedia>
          )}
          <AttachmentContent>
            <AttachmentTitle>{file.filename}</AttachmentTitle>
          </AttachmentContent>
          <AttachmentActions>
            <AttachmentAction
              aria-label={`Remove ${file.filename}`}
              disabled={disabled}
              onMouseDown={leaveFocus}
              onClick={() => onRemove(file)}
            >
              <Cross />
            </AttachmentAction>
          </AttachmentActions>
        </Attachment>
      ))}
    </AttachmentGroup>
  );
}
