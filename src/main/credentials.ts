import { readIfPresent, replaceFile } from "./atomic-file";
import type { CredentialStore } from "./storage";
import { isRecord, parseJson } from "./validation/record";

/**
 * The keychain, credential manager or secret service. On Linux the library would fall back to the kernel's keyring,
 * which is emptied at every restart: without the key the stored session is lost.
 */
async function entry(service: string, account: string) {
  const { AsyncEntry } = await import("@napi-rs/keyring");
  return new AsyncEntry(service, account, { linux: { store: "secret-service" } });
}

export const systemCredentials: CredentialStore = {
  get: async (service, account) => (await entry(service, account)).getPassword(),
  set: async (service, account, text) => (await entry(service, account)).setPassword(text),
};

/** For development without a desktop session, where no credential store runs. A packaged program never uses it. */
export function fileCredentials(path: string): CredentialStore {
  const read = async () => {
    // Any other failure is reported: if it passed for a missing key, the stored session would be lost.
    const value = parseJson((await readIfPresent(path)) ?? "");
    return isRecord(value) ? value : {};
  };
  const name = (service: string, account: string) => `${service}/${account}`;
  return {
    async get(service, account) {
      const text = (await read())[name(service, account)];
      return typeof text === "string" ? text : null;
    },
    async set(service, account, text) {
      await replaceFile(path, JSON.stringify({ ...(await read()), [name(service, account)]: text }));
    },
  };
}
