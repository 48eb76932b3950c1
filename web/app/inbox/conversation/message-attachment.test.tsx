import { MessageMedia } from "@velto/sms/records";
import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { MessageAttachment } from "./message-attachment";

test("a photo that can't be drawn is a file with its name", async () => {
  const photo = MessageMedia.parse({
    contentType: "image/heic",
    externalId: "photo",
    filename: "IMG_0412.HEIC",
    size: 2_097_152,
    storageId: "photo",
    url: "data:image/heic;base64,AAAAGGZ0eXBoZWlj",
  });
  const screen = await render(
    <MessageAttachment attachment={{ ...photo, fileTypeLabel: "HEIC" }} messageId={undefined} />,
  );
  await expect.element(screen.getByText("HEIC · 2.0 MB")).toBeVisible();
});
