import { lazy, type ReactNode, Suspense } from "react";
import type { NotesEditorProps } from "./notes-editor-content";

const NotesEditorContent = lazy(async () => {
  const module = await import("./notes-editor-content");
  return { default: module.NotesEditorContent };
});

/**
 * Notes that several members can edit at the same time. The route declares the reads `getSnapshot` and `latestVersion`.
 */
export function NotesEditor({ loading, ...props }: NotesEditorProps & { loading?: ReactNode }) {
  return (
    <Suspense key={props.documentId} fallback={loading}>
      <NotesEditorContent {...props} />
    </Suspense>
  );
}
