import { type Editor, Extension } from "@tiptap/core";
import { Plugin, type EditorState } from "@tiptap/pm/state";
import { collab, getVersion, sendableSteps } from "prosemirror-collab";
import { _flushPendingSteps, doSync, type InitialState, isReceived, type SyncApi, type SyncClient } from "./exchange";
import type { LatestVersionWatch } from "./latest-version-watch";
import { unsentWords } from "./lost-words";
import { confirmedText, type UnsentText, unsentText } from "./unsent-text";
import { wholeText } from "./whole-text";

export const SNAPSHOT_DEBOUNCE_MS = 1000;
/** After a failure, as of a full disk: the member may have nothing more to write. */
const TRY_AGAIN_MS = 15_000;
/** While the line holds, letters are on their way for less. */
const KEEP_AFTER_MS = 1000;

/**
 * `lostWords` stand nowhere any more: their editor has closed. Gives true where they stay kept after all, for the same
 * member to send them later.
 */
export type OnSyncError = (error: Error, lostWords?: string) => unknown;

export interface SyncOptions {
  watch: LatestVersionWatch;
  /** Without it failures are raised. */
  onSyncError?: OnSyncError | undefined;
  /** Quiet time before the whole text is stored. */
  snapshotDebounceMs?: number | undefined;
  /** Keeps the page a moment longer for what isn't sent yet. Gives the way to let go. */
  hold?: ((isBusy: () => boolean) => () => void) | undefined;
  /** Keeps what the server doesn't have yet, for the case that the program ends; nothing once it has all. */
  keep?: ((unsent: UnsentText | undefined) => void) | undefined;
  /** Asks before the page is left with words that the server doesn't have. */
  warnOnUnsyncedClose?: boolean | undefined;
}

const asError = (value: unknown) => (value instanceof Error ? value : new Error(String(value)));

/** Keeps every editor that carries it in step with the server's copy of the document. */
export function syncExtension(
  client: SyncClient,
  id: string,
  syncApi: SyncApi,
  initialState: InitialState,
  options: SyncOptions,
): Extension {
  const { watch, snapshotDebounceMs = SNAPSHOT_DEBOUNCE_MS, warnOnUnsyncedClose = true } = options;
  const editors = new Map<Editor, () => void>();
  const waiting = new Set<Editor>();
  let running: Promise<void> | undefined;
  let followUp: Promise<void> | undefined;
  let again: ReturnType<typeof setTimeout> | undefined;
  let snapshot: { timer: ReturnType<typeof setTimeout>; store: () => void } | undefined;

  let keeping: ReturnType<typeof setTimeout> | undefined;
  let isKept = false;
  const keep = (unsent: UnsentText | undefined) => {
    clearTimeout(keeping);
    keeping = undefined;
    if (unsent || isKept) options.keep?.(unsent);
    isKept = unsent !== undefined;
  };
  const keepSoon = (editor: Editor) => {
    keeping ??= setTimeout(() => keep(unsentText(editor.state)), KEEP_AFTER_MS);
  };

  const report = (error: unknown, lostWords?: string) => {
    if (!options.onSyncError) throw error;
    return options.onSyncError(asError(error), lostWords);
  };

  const store = async (state: EditorState) => {
    const content = JSON.stringify(state.doc.toJSON());
    await client.mutation(syncApi.submitSnapshot, { id, version: getVersion(state), content });
  };
  const forgetSnapshot = () => {
    clearTimeout(snapshot?.timer);
    snapshot = undefined;
  };
  const storeLater = (state: EditorState) => {
    forgetSnapshot();
    const storeDue = () => {
      forgetSnapshot();
      store(state).catch(report);
    };
    snapshot = { timer: setTimeout(storeDue, snapshotDebounceMs), store: storeDue };
  };

  const exchange = async (editor: Editor, latest: number | null) => {
    if (!(await doSync(editor, client, syncApi, id, latest, initialState))) return;
    if (sendableSteps(editor.state)) throw new Error("Synced but still have sendable steps");
    storeLater(editor.state);
  };

  const serveWaiting = async (): Promise<void> => {
    followUp = undefined;
    const due = [...waiting].filter((editor) => editors.has(editor));
    waiting.clear();
    await Promise.all(due.map((editor) => trySync(editor)));
  };

  const tryAgainLater = () => {
    clearTimeout(again);
    again = setTimeout(() => {
      for (const editor of editors.keys()) if (sendableSteps(editor.state)) void trySync(editor, true);
    }, TRY_AGAIN_MS);
  };
  /** One pass at a time. Whatever changes meanwhile is taken along by a single one after it. */
  const trySync = async (editor: Editor, isKnownToFail = false): Promise<void> => {
    const latest = watch.read();
    if (latest === undefined) return;
    // Someone else has moved the document on, and will store it.
    if (latest !== null && latest > getVersion(editor.state)) forgetSnapshot();
    if (running) {
      waiting.add(editor);
      followUp ??= running.then(serveWaiting, serveWaiting);
      return followUp;
    }
    running = exchange(editor, latest)
      .catch((error: unknown) => {
        // What a closed editor still holds is sent once more, which tells how it went.
        if (editor.isDestroyed) return;
        tryAgainLater();
        if (!isKnownToFail) report(error);
      })
      .finally(() => {
        running = undefined;
        if (isKept && !editor.isDestroyed) keep(unsentText(editor.state));
      });
    return running;
  };
  const start = (editor: Editor) => void trySync(editor);

  const flush = async (state: EditorState) => {
    const release = options.hold?.(() => true);
    keep(unsentText(state));
    let failure: unknown = new Error("Unsynced steps could not be flushed after destroy");
    const storeLast = (last: EditorState) => void store(last).catch(() => {});
    const noteFailure = (error: unknown) => void (failure = error);
    const outcome = await _flushPendingSteps(client, syncApi, id, state, storeLast, noteFailure).catch(noteFailure);
    if (outcome === "flushed" || report(failure, unsentWords(state)) !== true) keep(undefined);
    release?.();
  };

  return Extension.create({
    name: "convex-sync",
    addProseMirrorPlugins: () => [
      collab({ version: initialState.version }),
      ...(options.keep ? [confirmedText()] : []),
      // What others wrote is theirs to complete: every editor would turn the same typed emoji into one more.
      new Plugin({
        filterTransaction: (change) => !(change.docChanged && isReceived(change.getMeta("appendedTransaction"))),
      }),
    ],
    addKeyboardShortcuts: () => ({
      "Mod-a": ({ editor }) =>
        editor.commands.command(({ tr }) => {
          const selection = wholeText(tr.doc);
          if (selection) tr.setSelection(selection);
          return selection !== undefined;
        }),
    }),
    onCreate({ editor }) {
      editors.get(editor)?.();
      const stop = watch.subscribe(() => start(editor));
      const hasUnsent = () => sendableSteps(editor.state) !== null;
      const release = options.hold?.(hasUnsent);
      const holdBack = (event: BeforeUnloadEvent) => {
        if (!hasUnsent()) return;
        event.preventDefault();
        event.returnValue = "";
      };
      if (warnOnUnsyncedClose) window.addEventListener("beforeunload", holdBack);
      editors.set(editor, () => {
        stop();
        release?.();
        window.removeEventListener("beforeunload", holdBack);
      });
      start(editor);
    },
    onUpdate({ editor }) {
      start(editor);
      if (options.keep) keepSoon(editor);
    },
    // The field also loses the focus when its window is about to close: the last chance after a failed pass.
    onBlur: ({ editor }) => {
      if (sendableSteps(editor.state)) start(editor);
    },
    onDestroy() {
      const { editor } = this;
      editors.get(editor)?.();
      editors.delete(editor);
      waiting.delete(editor);
      const hasUnsent = sendableSteps(editor.state) !== null;
      // Whoever opens the notes next begins with the text as it is stored. It would lack the last words for a moment.
      if (editors.size === 0 && !hasUnsent) snapshot?.store();
      if (editors.size === 0) {
        forgetSnapshot();
        clearTimeout(again);
        clearTimeout(keeping);
      }
      if (hasUnsent) void flush(editor.state);
    },
  });
}
