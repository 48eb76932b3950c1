import type { AttachmentView } from "@velto/sms/views";
import {
  Attachment,
  AttachmentContent,
  AttachmentDescription,
  AttachmentMedia,
  AttachmentTitle,
} from "@velto/ui/components/attachment";
import { FileText16 } from "@velto/ui/components/icons/16px/file-text";
import { ImagesOne16 } from "@velto/ui/components/icons/16px/images-one";
import { Image } from "@/components/layout/image";

const MEBIBYTE = 1024 * 1024;

export function MessageAttachment({ attachment }: { attachment: AttachmentView }) {
  const { contentType, filename, fileTypeLabel, size, url } = attachment;
  if (contentType.startsWith("image/")) {
    return (
      <Attachment orientation="vertical" className="w-40 p-1">
        <AttachmentMedia variant={url ? "image" : "icon"}>
          {url ? <Image src={url} alt={filename} priority /> : <ImagesOne16 aria-label={filename} />}
        </AttachmentMedia>
      </Attachment>
    );
  }
  return (
    <Attachment className="max-w-64">
      <AttachmentMedia>
        <FileText16 aria-hidden="true" />
      </AttachmentMedia>
      <AttachmentContent>
        <AttachmentTitle>{filename}</AttachmentTitle>
        <AttachmentDescription>{`${fileTypeLabel} · ${(size / MEBIBYTE).toFixed(1)} MB`}</AttachmentDescription>
      </AttachmentContent>
    </Attachment>
  );
}
