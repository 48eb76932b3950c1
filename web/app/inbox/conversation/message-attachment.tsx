import { api } from "@velto/backend/convex/_generated/api";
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
import { useState } from "react";
import { Image } from "@/components/layout/image";
import { useSave } from "@/lib/data/use-save";
import { followLink } from "@/lib/navigation/location";

const MEBIBYTE = 1024 * 1024;

interface MessageAttachmentProps {
  attachment: AttachmentView;
  /** Of the stored message: its files can be opened. */
  messageId: string | undefined;
}

export function MessageAttachment({ attachment, messageId }: MessageAttachmentProps) {
  const { contentType, filename, fileTypeLabel, size, storageId, url } = attachment;
  const opener = url && messageId && <OpenFile {...{ messageId, storageId, filename }} />;
  // Photos that the browser can't draw: some telephones' HEIC, and damaged files. They can still be opened in other
  // programs.
  const [undrawn, setUndrawn] = useState<string>();
  if (contentType.startsWith("image/") && !(url && url === undrawn)) {
    return (
      <Attachment orientation="vertical" className="w-40 p-1">
        <AttachmentMedia variant={url ? "image" : "icon"}>
          {url ? (
            <Image src={url} alt={filename} priority onError={() => setUndrawn(url)} />
          ) : (
            <ImagesOne16 aria-label={filename} />
          )}
        </AttachmentMedia>
        {opener}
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
      {opener}
    </Attachment>
  );
}

interface OpenFileProps {
  messageId: string;
  storageId: string;
  filename: string;
}

/** Opens the file in full: a pay stub can't be read in a small tile. */
function OpenFile({ messageId, storageId, filename }: OpenFileProps) {
  const getAddress = useSave(api.sms.openAttachment, { title: "Couldn't Open File", advice: "Try again." });
  const open = async () => {
    const address = await getAddress({ messageId, storageId });
    if (address) followLink(address);
  };
  return (
    <button type="button" aria-label={`Open ${filename}`} className="absolute inset-0" onClick={() => void open()} />
  );
}
