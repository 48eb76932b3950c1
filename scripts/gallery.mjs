// `npm run gallery`: every component of the kit in its states, without a backend.
import { installPackages, root, run } from "./setup.mjs";

installPackages();
run(
  [process.execPath],
  [`${root}/node_modules/vite/bin/vite.js`, "--config", "vite.gallery.config.ts", ...process.argv.slice(2)],
);
