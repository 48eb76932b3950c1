// `npm start`: set-up, build, then the programs: embedded deployment, exchange for calls, web service, desktop.
//   npm start -- --screenshots DIR   pictures of the open windows go into DIR
//   npm start -- --demo empty|large  another size of the first organisation
// Links of the program's own scheme come as further arguments.
import { startPrograms } from "./programs.mjs";
import { setUp } from "./setup.mjs";

await startPrograms({
  prepare: async () => {
    const chromium = await setUp();
    const { build } = await import("./build.mjs");
    return { chromium, build: await build() };
  },
});
