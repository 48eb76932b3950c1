import { createECDH, randomBytes } from "node:crypto";
import { existsSync, readFileSync } from "node:fs";
import { writeLasting } from "../lasting";
import { DataError } from "./log";

export interface Secrets {
  cursor: string;
  storage: string;
  /** For the functions, by the names of their environment variables. */
  functions: Record<string, string>;
}

export function readSecrets(file: string): Secrets | undefined {
  if (!existsSync(file)) return undefined;
  try {
    return JSON.parse(readFileSync(file, "utf8")) as Secrets;
  } catch {
    throw new DataError(`The keys in ${file} are damaged. Restore the file from a copy.`);
  }
}

/** Made at the first start only, readable by the owner of the data alone: sealed data is lost without them. */
export function makeSecrets(file: string): Secrets {
  const secrets: Secrets = {
    cursor: makeKey(),
    storage: makeKey(),
    functions: makeFunctionKeys(),
  };
  writeLasting(file, JSON.stringify(secrets));
  return secrets;
}

export const makeFunctionKeys = (): Record<string, string> => ({
  SEAL_KEY: makeKey(),
  FILE_SIGNING_KEY: makeKey(),
  ...makePushKeys(),
});

function makeKey(): string {
  return randomBytes(32).toString("hex");
}

/** The pair by which push services recognise this deployment. */
function makePushKeys() {
  const pair = createECDH("prime256v1");
  pair.generateKeys();
  return {
    VAPID_PUBLIC_KEY: pair.getPublicKey("base64url"),
    VAPID_PRIVATE_KEY: pair.getPrivateKey("base64url"),
  };
}
