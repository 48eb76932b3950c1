import { getSchema } from "@tiptap/core";
import type { SyncApi, SyncClient } from "@velto/editor/sync/exchange";
import { sendUnsentText } from "@velto/editor/sync/unsent-text";
import type { takeKeptNotes } from "./kept-notes";
import { notesKit, onSyncError } from "./notes-editor-content";

/** Hands them over as an editor does that was closed. They stay on the disk until they have arrived. */
export function sendKeptNotes(client: SyncClient, syncApi: SyncApi, kept: ReturnType<typeof takeKeptNotes>): void {
  const schema = getSchema(notesKit({ enableEmoticons: false }));
  for (const { id, unsent, forget } of kept)
    void sendUnsentText(client, syncApi, id, unsent, schema, onSyncError).then((isLater) => {
      if (!isLater) forget();
    });
}
