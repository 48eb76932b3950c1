import { Empty, EmptyHeader } from "@velto/ui/components/empty";
import { Orb } from "@velto/ui/components/orb";
import type { ReactNode } from "react";
import { preloadable } from "@/lib/data/preloadable";
import { VeltoSquare } from "./velto-square";

const ARRIVE =
  "transition-all duration-300 ease-smooth starting:translate-y-2 starting:scale-95 starting:opacity-0 starting:blur-sm";

/** Covers the window until the frame has its first data. */
export const FullScreenLoader = preloadable(function FullScreenLoader({ children }: { children?: ReactNode }) {
  return (
    <>
      {children}
      <output className="bg-shell fixed inset-0 z-60 flex text-white">
        <Empty className="dark">
          <EmptyHeader className="gap-4">
            <VeltoSquare aria-hidden className={`size-8 ${ARRIVE}`} />
            <div className={`flex items-center gap-2 ${ARRIVE} delay-50`}>
              <Orb variant="B3" className="text-white" />
              Loading your workspace…
            </div>
          </EmptyHeader>
        </Empty>
      </output>
    </>
  );
});
