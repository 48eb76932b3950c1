import type { Extension, JSONContent } from "@tiptap/core";
import type { InitialState, SyncApi } from "@velto/editor/sync/exchange";
import { createLatestVersionWatch } from "@velto/editor/sync/latest-version-watch";
import { syncExtension, type SyncOptions } from "@velto/editor/sync/sync-extension";
import { useConvex, useConvexAuth, useMutation } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { optimistic } from "@/lib/data/optimistic";
import { useFastQuery } from "@/lib/data/queries";

export interface TiptapSyncOptions extends Omit<SyncOptions, "watch"> {
  syncApi: SyncApi;
}

const asError = (value: unknown) => (value instanceof Error ? value : new Error(String(value)));

/**
 * Opens a shared document, creating it if needed. The component needs a new key for each document, because it keeps the
 * one with which it was mounted.
 */
export function useTiptapSync(
  id: string,
  createContent: () => JSONContent,
  { syncApi, ...options }: TiptapSyncOptions,
): { extension: Extension; initialContent: JSONContent } {
  const client = useConvex();
  const snapshot = useFastQuery(syncApi.getSnapshot, { id });
  const latestVersion = useFastQuery(syncApi.latestVersion, { id });
  const { isAuthenticated, isLoading } = useConvexAuth();
  const maySync = isAuthenticated && !isLoading;

  const [{ initial, watch, extension }] = useState(() => {
    const state: InitialState =
      snapshot.content === null
        ? { content: createContent(), version: 1, needsCreation: true }
        : { content: JSON.parse(snapshot.content), version: snapshot.version, needsCreation: false };
    const latest = createLatestVersionWatch();
    return {
      initial: state,
      watch: latest,
      extension: syncExtension(client, id, syncApi, state, { ...options, watch: latest }),
    };
  });

  const submitSnapshot = useMutation(syncApi.submitSnapshot);
  const creating = useRef(false);
  useEffect(() => {
    if (!maySync || !initial.needsCreation || creating.current) return;
    creating.current = true;
    const { version } = initial;
    const create = submitSnapshot.withOptimisticUpdate(
      optimistic<{ content: string }>((store, { content }) => {
        if (!store.getQuery(syncApi.getSnapshot, { id })?.content)
          store.setQuery(syncApi.getSnapshot, { id }, { content, version });
        if (typeof store.getQuery(syncApi.latestVersion, { id }) !== "number")
          store.setQuery(syncApi.latestVersion, { id }, version);
      }),
    );
    create({ id, version, content: JSON.stringify(initial.content) }).catch((error: unknown) => {
      if (!options.onSyncError) throw error;
      options.onSyncError(asError(error));
    });
  }, [maySync, initial, submitSnapshot, syncApi, id, options]);

  useEffect(() => watch.set(maySync ? latestVersion : undefined), [watch, maySync, latestVersion]);

  return { extension, initialContent: initial.content as JSONContent };
}
