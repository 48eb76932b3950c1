// `npm run gallery`: every component of the kit in its states, without a backend.
import { mustRun, root, setUp } from "./setup.mjs";

await setUp({ browser: false });
const vite = [process.execPath, `${root}/node_modules/vite/bin/vite.js`, "--config", "vite.gallery.config.ts"];
await mustRun("The gallery", [...vite, ...process.argv.slice(2)], { minutes: 0 });
