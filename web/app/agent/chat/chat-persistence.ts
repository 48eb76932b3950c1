const MAX_BATCH_EVENTS = 64;
/** Of the events' JSON. */
const MAX_BATCH_BYTES = 65_536;
const FLUSH_DELAY_MS = 200;

export interface ChatEventBatch {
  /** Each with its place among all stored events. */
  events: { eventIndex: number; event: string }[];
  /** When it changed since the last batch, or a turn has ended. */
  sessionJson?: string;
  settleTurn?: true;
}

interface PersistenceOptions {
  /** How many events are stored. */
  initialEventCount: number;
  initialSession: unknown;
  persist: (batch: ChatEventBatch) => Promise<unknown>;
  onError: (error: Error) => void;
  /** Everything is written. */
  onSaved: () => void;
}

const encoder = new TextEncoder();

/**
 * Writes what the agent tells in batches, one after the other. After a failure it waits for `retry` and then goes on with
 * the same batch, so that nothing is lost or out of order.
 */
export function createRynChatPersistence(options: PersistenceOptions) {
  let nextIndex = options.initialEventCount;
  let pending: ChatEventBatch["events"] = [];
  let pendingBytes = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let sessionJson = options.initialSession === undefined ? undefined : JSON.stringify(options.initialSession);
  let isSessionChanged = false;
  let settledJson: string | undefined;
  const batches: ChatEventBatch[] = [];
  let writing: Promise<void> | undefined;
  let hasFailed = false;

  async function write(): Promise<void> {
    try {
      while (batches[0]) {
        await options.persist(batches[0]);
        batches.shift();
      }
      options.onSaved();
    } catch (error) {
      hasFailed = true;
      options.onError(error instanceof Error ? error : new Error("Unable to save chat."));
    }
  }

  async function drain(): Promise<void> {
    if (!writing && !hasFailed && batches.length > 0) writing = write().finally(() => (writing = undefined));
    await writing;
  }

  function close(settleTurn: boolean): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    if (pending.length > 0 || isSessionChanged || settleTurn) {
      const hasSession = sessionJson !== undefined && (isSessionChanged || settleTurn);
      batches.push({ events: pending, ...(hasSession && { sessionJson }), ...(settleTurn && { settleTurn }) });
      pending = [];
      pendingBytes = 0;
      isSessionChanged = false;
    }
    return drain();
  }

  const closeSoon = () => {
    timer ??= setTimeout(() => void close(false), FLUSH_DELAY_MS);
  };

  return {
    append(value: unknown): void {
      const event = JSON.stringify(value);
      const bytes = encoder.encode(event).length;
      if (pending.length > 0 && pendingBytes + bytes > MAX_BATCH_BYTES) void close(false);
      pending.push({ eventIndex: nextIndex++, event });
      pendingBytes += bytes;
      if (pending.length >= MAX_BATCH_EVENTS || pendingBytes >= MAX_BATCH_BYTES) void close(false);
      else closeSoon();
    },
    flush: () => close(false),
    /**
     * True while the session has yet to be written, and can be. Unwritten events alone keep no window open: the agent
     * sends them again from the last one that is stored.
     */
    isBusy: () => !hasFailed && (isSessionChanged || batches.some((batch) => batch.sessionJson !== undefined)),
    /** A turn has ended. */
    finish(session?: unknown): void {
      if (session !== undefined) {
        const next = JSON.stringify(session);
        isSessionChanged ||= next !== sessionJson;
        sessionJson = next;
      }
      if (pending.length === 0 && sessionJson === settledJson) return;
      settledJson = sessionJson;
      void close(true);
    },
    retry(): Promise<void> {
      hasFailed = false;
      return close(false);
    },
    sessionChanged(session: unknown): void {
      const next = JSON.stringify(session);
      if (next === sessionJson) return;
      const isFirst = sessionJson === undefined;
      sessionJson = next;
      isSessionChanged = true;
      if (isFirst) void close(false);
      else closeSoon();
    },
  };
}
