import { importGlobPlugin } from "rolldown/experimental";

/** Lets `backend.ts` find the modules of the program's functions by itself, as it does under Vite. */
export function convexRegistry() {
  return importGlobPlugin();
}
