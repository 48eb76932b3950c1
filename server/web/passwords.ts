import { APIError } from "better-auth/api";
import { hashPassword, verifyPassword } from "better-auth/crypto";
import { TOO_MANY_TRIES } from "./tries";
import { createTurns } from "./turns";

export class TooManyTries extends APIError {
  constructor() {
    super("TOO_MANY_REQUESTS", { code: "TOO_MANY_TRIES", message: TOO_MANY_TRIES });
  }
}

/**
 * Passwords are hashed on the threads that also check the signature of every member's cookie: a flood of guesses must
 * leave some of them free.
 */
const inTurn = createTurns(2, 20, () => new TooManyTries());

/** For the sign-in library, which leaves all passwords to these. */
export const passwords = {
  hash: (password: string) => inTurn(() => hashPassword(password)),
  verify: (check: { hash: string; password: string }) => inTurn(() => verifyPassword(check)),
};

/** For pages, which refuse in a form of their own. */
export async function unlessCrowded<T>(work: Promise<T>): Promise<T | "crowded"> {
  try {
    return await work;
  } catch (error) {
    if (error instanceof TooManyTries) return "crowded";
    throw error;
  }
}
