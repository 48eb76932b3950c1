import { cn } from "@velto/ui/lib/parts/cn";
import { useReducedMotion } from "motion/react";
import * as motion from "motion/react-client";
import type { ReactNode } from "react";

interface EvaluatedFieldProps {
  /** The field's name in the DOM, for tests. */
  name: string;
  loading: boolean;
  className?: string;
  children: ReactNode;
}

/** Shows a shimmer in place of its control while the value is computed. */
export function EvaluatedField({ name, loading, className, children }: EvaluatedFieldProps) {
  const still = useReducedMotion();
  return (
    <div data-evaluating={loading ? name : undefined} className={cn("relative min-w-0", className)}>
      <div inert={loading} aria-hidden={loading} className={cn("transition-opacity", loading && "opacity-0")}>
        {children}
      </div>
      <div
        aria-hidden="true"
        className={cn(
          "pointer-events-none absolute inset-0 min-h-8 overflow-hidden rounded-lg bg-accent transition-opacity",
          !loading && "opacity-0",
        )}
      >
        {loading && (
          <motion.div
            className="size-full bg-linear-to-r from-transparent via-foreground/6 to-transparent"
            animate={still ? undefined : { x: ["-100%", "100%"] }}
            transition={{ duration: 1.4, ease: "linear", repeat: Infinity }}
          />
        )}
      </div>
    </div>
  );
}
