import { getSchema } from "@tiptap/core";
import type { SyncApi, SyncClient } from "@velto/editor/sync/exchange";
import { sendUnsentText } from "@velto/editor/sync/unsent-text";
import type { takeKeptNotes } from "./kept-notes";
import { notesKit, onSyncError } from "./notes-editor-content";

/** Sends texts that were kept on the disk. They stay there until the backend has them. */
export function sendKeptNotes(client: SyncClient, syncApi: SyncApi, kept: ReturnType<typeof takeKeptNotes>): void {
  const schema = getSchema(notesKit({ enableEmoticons: false }));
  for (const { id, unsent, forget } of kept)
    void sendUnsentText(client, syncApi, id, unsent, schema, onSyncError).then((isLater) => {
      if (!isLater) forget();
    });
}
