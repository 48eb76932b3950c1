// `npm run password -- EMAIL`: a new password for a member of this machine's workspace, shown once. With another address
// behind it the member gets that, too.
import { join, resolve } from "node:path";
import { mustRun, refuseRoot, root, setUp } from "./setup.mjs";

refuseRoot();
await setUp({ browser: false });
const { build } = await import("./build.mjs");
const script = join(await build("programs"), "node/set-password.js");
const env = { ...process.env, VELTO_DATA: resolve(root, process.env.VELTO_DATA ?? ".velto") };
await mustRun("Changing the password", [process.execPath, script, ...process.argv.slice(2)], { env });
