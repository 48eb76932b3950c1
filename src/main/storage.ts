import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { rm } from "node:fs/promises";
import { Effect, type Scope } from "effect";
import { readIfPresent, replaceFile } from "./atomic-file";
import { isRecord } from "./validation/record";

const VERSION = 1;
const KEY_BYTES = 32;
const IV_BYTES = 12;
const TAG_BYTES = 16;
const AAD = Buffer.from("com.veltoos.desktop/session-store/v1", "ascii");

const MESSAGES = {
  readKey:
    "Velto couldn't read its encryption key from the system credential store. Unlock your keychain or credential manager and try again.",
  saveKey:
    "Velto couldn't save its encryption key to the system credential store. Unlock your keychain or credential manager and try again.",
  readFile: "Velto couldn't read its session file.",
  saveFile: "Velto couldn't save its session file.",
  encode: "Velto couldn't encode its session.",
  notLoaded: "Secure storage is not loaded yet.",
};

type StorageReason = "KeyUnavailable" | "FileUnreadable" | "FileUnwritable" | "NotLoaded";

export class StorageError extends Error {
  readonly _tag = "StorageError";
  override readonly name = "StorageError";
  readonly reason: StorageReason;

  constructor(reason: StorageReason, message: string, cause?: unknown) {
    super(message, cause === undefined ? undefined : { cause });
    this.reason = reason;
  }
}

/** The operating system's store of passwords and keys. */
export interface CredentialStore {
  get: (service: string, account: string) => Promise<string | null>;
  set: (service: string, account: string, text: string) => Promise<void>;
}

interface StorageOptions {
  file: string;
  service: string;
  keyName: string;
  credentials: CredentialStore;
  onWriteError?: (error: StorageError) => void;
}

/** A small key-value store in memory, kept in one encrypted file. Values are JSON. */
export interface Storage {
  load: Effect.Effect<void, StorageError>;
  flush: Effect.Effect<void>;
  getItem: (name: string) => unknown;
  setItem: (name: string, value: unknown) => void;
  isLoaded: () => boolean;
}

/** Closing the scope writes what is still pending. */
export const makeStorage = (options: StorageOptions): Effect.Effect<Storage, never, Scope.Scope> =>
  Effect.map(
    Effect.acquireRelease(
      Effect.sync(() => new EncryptedStore(options)),
      (store) => Effect.promise(() => store.flush()),
    ),
    (store): Storage => ({
      load: Effect.tryPromise({ try: () => store.load(), catch: (error) => error as StorageError }),
      flush: Effect.promise(() => store.flush()),
      getItem: (name) => store.values.get(name) ?? null,
      setItem: (name, value) => store.setItem(name, value),
      isLoaded: () => store.key !== undefined,
    }),
  );

class EncryptedStore {
  key: Buffer | undefined;
  values = new Map<string, unknown>();
  #options: StorageOptions;
  #loading: Promise<void> | undefined;
  #accepted = 0;
  #persisted = 0;
  #writer: Promise<void> | undefined;

  constructor(options: StorageOptions) {
    this.#options = options;
  }

  /** Callers that ask meanwhile share one attempt; if one gives up, the attempt goes on. */
  async load(): Promise<void> {
    if (this.key) return;
    this.#loading ??= this.#attempt().finally(() => (this.#loading = undefined));
    await this.#loading;
  }

  async #attempt(): Promise<void> {
    const { credentials, service, keyName } = this.#options;
    const text = await orFail("KeyUnavailable", MESSAGES.readKey, () => credentials.get(service, keyName));
    const stored = decodeKey(text);
    if (stored) {
      this.values = await this.#readValues(stored);
      this.key = stored;
      return;
    }
    await this.#deleteFile();
    const fresh = randomBytes(KEY_BYTES);
    await orFail("KeyUnavailable", MESSAGES.saveKey, () => credentials.set(service, keyName, fresh.toString("base64")));
    this.values = new Map();
    this.key = fresh;
  }

  async #readValues(key: Buffer): Promise<Map<string, unknown>> {
    const text = await orFail("FileUnreadable", MESSAGES.readFile, () => readIfPresent(this.#options.file));
    if (text === undefined) return new Map();
    try {
      return new Map(Object.entries(decrypt(text, key)));
    } catch {
      // The file is damaged or was written with another key: the member has to sign in again.
      await this.#deleteFile();
      return new Map();
    }
  }

  #deleteFile(): Promise<void> {
    return orFail("FileUnwritable", MESSAGES.saveFile, () => rm(this.#options.file, { force: true }));
  }

  setItem(name: string, value: unknown): void {
    if (!this.key) throw new StorageError("NotLoaded", MESSAGES.notLoaded);
    if (value === undefined || value === null) this.values.delete(name);
    else this.values.set(name, value);
    this.#accepted += 1;
    this.#writer ??= this.#write();
  }

  async flush(): Promise<void> {
    const target = this.#accepted;
    while (this.#persisted < target) await this.#writer;
  }

  /** One write covers every change that was made before it began. */
  async #write(): Promise<void> {
    await Promise.resolve();
    while (this.#persisted < this.#accepted) {
      const target = this.#accepted;
      await this.#writeOnce().catch((error: StorageError) => this.#report(error));
      this.#persisted = target;
    }
    // In the same turn as the last look at the counters, so that no change is missed between two writes.
    this.#writer = undefined;
  }

  async #writeOnce(): Promise<void> {
    const text = await orFail("FileUnwritable", MESSAGES.encode, async () =>
      encrypt(Object.fromEntries(this.values), this.key!),
    );
    await orFail("FileUnwritable", MESSAGES.saveFile, () => replaceFile(this.#options.file, text));
  }

  #report(error: StorageError): void {
    try {
      this.#options.onWriteError?.(error);
    } catch {
      // A failure to report must not stop the writer.
    }
  }
}

async function orFail<A>(reason: StorageReason, message: string, run: () => Promise<A>): Promise<A> {
  try {
    return await run();
  } catch (cause) {
    throw new StorageError(reason, message, cause);
  }
}

function decodeKey(text: string | null): Buffer | undefined {
  if (text === null) return undefined;
  const key = Buffer.from(text, "base64");
  return key.length === KEY_BYTES && key.toString("base64") === text ? key : undefined;
}

function encrypt(values: Record<string, unknown>, key: Buffer): string {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv("aes-256-gcm", key, iv, { authTagLength: TAG_BYTES }).setAAD(AAD);
  const data = Buffer.concat([cipher.update(JSON.stringify(values), "utf8"), cipher.final()]);
  return JSON.stringify({
    data: data.toString("base64"),
    iv: iv.toString("base64"),
    tag: cipher.getAuthTag().toString("base64"),
    v: VERSION,
  });
}

function decrypt(text: string, key: Buffer): Record<string, unknown> {
  const envelope: unknown = JSON.parse(text);
  if (!isRecord(envelope) || envelope.v !== VERSION) throw new Error("Unsupported envelope.");
  const { data, iv, tag } = envelope;
  if (typeof data !== "string" || typeof iv !== "string" || typeof tag !== "string")
    throw new Error("Unsupported envelope.");
  const bytes = (part: string) => Buffer.from(part, "base64");
  const decipher = createDecipheriv("aes-256-gcm", key, bytes(iv), { authTagLength: TAG_BYTES })
    .setAAD(AAD)
    .setAuthTag(bytes(tag));
  const plain = Buffer.concat([decipher.update(bytes(data)), decipher.final()]).toString("utf8");
  const values: unknown = JSON.parse(plain);
  if (!isRecord(values)) throw new Error("Invalid payload.");
  return values;
}
