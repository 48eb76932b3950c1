import type { ReactNode } from "react";

/** Gives a small control 44 px to tap; the nearest positioned ancestor sets the place. */
export function TouchTarget({ children }: { children?: ReactNode }) {
  return (
    <>
      <span
        aria-hidden="true"
        className="absolute top-1/2 left-1/2 size-[max(100%,2.75rem)] -translate-1/2 pointer-fine:hidden"
      />
      {children}
    </>
  );
}
