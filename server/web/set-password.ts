import { existsSync } from "node:fs";
import { join } from "node:path";
import { changeAddress, randomPassword, setPassword } from "./accounts";
import { createAuth } from "./auth";
import { openStore } from "./database";
import { createHandOff } from "./hand-off";
import { createTries } from "./tries";

/**
 * Gives a member a new password, and another address if one is named, and ends their sessions. The password is shown
 * here and nowhere else.
 */
async function run(data: string, email?: string, address?: string): Promise<string> {
  const folder = join(data, "web");
  if (!email) throw new Error("Name the account: npm run password -- name@example.com");
  if (!existsSync(join(folder, "accounts.sqlite")))
    throw new Error(`There are no accounts in ${data}. VELTO_DATA names another folder.`);
  const store = openStore(folder);
  try {
    const auth = await createAuth({
      store,
      tries: createTries(),
      origin: process.env.VELTO_WEB_ORIGIN ?? "http://127.0.0.1",
      handOff: createHandOff(),
      sendInvitation: () => Promise.reject(new Error("Invitations are sent by the running service.")),
      sendPasswordLink: () => Promise.resolve(),
      tellSession: () => Promise.resolve(),
    });
    const found = await (await auth.$context).internalAdapter.findUserByEmail(email.trim().toLowerCase());
    if (!found) throw new Error(`Nobody in ${data} has the address ${email}.`);
    if (address) await changeAddress(auth, found.user.id, address);
    const password = randomPassword();
    await setPassword(auth, found.user.id, password);
    return password;
  } finally {
    store.database.close();
  }
}

try {
  if (!process.env.VELTO_DATA) throw new Error("VELTO_DATA is not set.");
  console.log(`New password: ${await run(process.env.VELTO_DATA, ...process.argv.slice(2))}`);
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
