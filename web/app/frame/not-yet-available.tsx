import { preloadable } from "@/lib/data/preloadable";

/** Stands where a screen will be. */
export const NotYetAvailable = preloadable(function NotYetAvailable() {
  return <p className="text-muted-foreground p-5">This screen isn't available yet.</p>;
});
