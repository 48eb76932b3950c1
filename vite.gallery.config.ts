import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import tailwind from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

/** One for each process, so that several people can look at the gallery at once. */
const cacheDir = join(tmpdir(), `velto-gallery-${process.pid}`);

/** The kit's components in all their states, without a backend. */
export default defineConfig({
  root: resolve(import.meta.dirname, "src/gallery"),
  cacheDir,
  plugins: [react({ compiler: true }), tailwind()],
  resolve: { tsconfigPaths: true },
  // Named up front: a package found late reloads the page.
  optimizeDeps: {
    entries: ["sections/*.tsx"],
    include: [
      "@base-ui/react/*",
      "class-variance-authority",
      "clsx",
      "colorjs.io",
      "date-fns",
      "lucide-react",
      "motion/react",
      "react",
      "react-dom",
      "react-dom/client",
      "react-error-boundary",
      "react/compiler-runtime",
      "react/jsx-dev-runtime",
      "react/jsx-runtime",
      "tailwind-merge",
    ],
  },
  server: { host: "127.0.0.1", fs: { allow: [import.meta.dirname, cacheDir] } },
  build: { outDir: resolve(import.meta.dirname, "dist/gallery"), emptyOutDir: true },
});
