import { rmSync } from "node:fs";
import { resolve } from "node:path";
import tailwind from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

/** One for each process, so that several people can look at the gallery at once. */
const cacheDir = resolve(import.meta.dirname, `node_modules/.cache/gallery-${process.pid}`);
process.once("exit", () => rmSync(cacheDir, { recursive: true, force: true }));

/** The kit's components in all their states, without a backend. */
export default defineConfig({
  root: resolve(import.meta.dirname, "src/gallery"),
  cacheDir,
  plugins: [react({ compiler: true }), tailwind()],
  resolve: { tsconfigPaths: true },
  // Found before the first page: a package met later makes the page load again.
  optimizeDeps: {
    entries: ["sections/*.tsx", "../../{packages/ui/src,web/components}/**/!(*.test).tsx"],
    include: ["@base-ui/react/*", "react/compiler-runtime", "react/jsx-dev-runtime", "react/jsx-runtime"],
  },
  server: { host: "127.0.0.1", fs: { allow: [import.meta.dirname] } },
  build: { outDir: resolve(import.meta.dirname, "dist/gallery"), emptyOutDir: true },
});
