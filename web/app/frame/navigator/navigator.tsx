import { getHotkeyManager, useHeldKeys, useHotkey, useHotkeys } from "@tanstack/react-hotkeys";
import { Kbd } from "@velto/ui/components/kbd";
import { useIsBehindDialog } from "@velto/ui/lib/parts/dialog-layer";
import { cn } from "@velto/ui/lib/parts/cn";
import { endWord, isTypedInto, lastTyped } from "@velto/ui/lib/input/last-typed";
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { useRouter } from "@/lib/navigation/router-context";
import { NAVIGATOR_OPTIONS } from "./navigator-options";

declare module "@tanstack/react-hotkeys" {
  interface HotkeyMeta {
    group?: string;
  }
}

const GROUP = "navigator";
const TIMEOUT = 1000;
/** By themselves the keys would rest on closed pickers too, also on those that leave letters to the page. */
const ANYWHERE = { ignoreInputs: false, preventDefault: false, stopPropagation: false };

/** Opens the main screens by two keys, and shows the choice after the first one. */
export function Navigator() {
  const router = useRouter();
  const isBehindDialog = useIsBehindDialog();
  const isBegun = useRef(false);
  useHotkeys(
    NAVIGATOR_OPTIONS.map(({ name, route, sequence }) => ({
      hotkey: sequence,
      callback: (event) => {
        if (!isBegun.current || isBehindDialog() || isTypedInto(event.target)) return;
        event.preventDefault();
        // The next key may be one of that screen.
        endWord();
        router.push(route);
      },
      options: { ...ANYWHERE, timeout: TIMEOUT, meta: { group: GROUP, name: `Navigate to ${name}` } },
    })),
  );
  // The screens begin to load while the second key is still on its way.
  useHotkey(
    "G",
    (event) => {
      isBegun.current = !isBehindDialog() && !isTypedInto(event.target) && lastTyped().word === "g";
      if (!isBegun.current) return;
      router.prefetch("/my-loans");
      router.prefetch("/settings/preferences");
    },
    { ...ANYWHERE, meta: { name: "navigator-primer" } },
  );
  return useIsGoing() ? <Choice /> : null;
}

/** Drawn with each key, so only while there is something to choose. */
function Choice() {
  "use no memo"; // Whether a dialog lies over the page is read anew each time.
  const isBehindDialog = useIsBehindDialog();
  const heldKeys = useHeldKeys();
  if (isBehindDialog() || isTypedInto(document.activeElement) || lastTyped().word.length > 2) return null;
  return (
    <div
      data-slot="navigator"
      className="bg-popover/90 opaque:bg-popover text-popover-foreground ring-foreground/10 pointer-events-none fixed bottom-17 left-1/2 z-50 flex -translate-x-1/2 gap-1 rounded-2xl p-1.5 shadow-lg ring-1 backdrop-blur-xl transition-all duration-300 ease-smooth starting:translate-y-4 starting:scale-95 starting:opacity-0"
    >
      {NAVIGATOR_OPTIONS.map(({ name, sequence }) => {
        const isHeld = heldKeys.includes(sequence[1]);
        return (
          <div
            key={name}
            data-held={isHeld ? "" : undefined}
            className={cn("flex items-center gap-2 rounded-lg px-3 py-1.5 font-medium", isHeld && "bg-muted")}
          >
            <Kbd>{name[0]}</Kbd>
            {name}
          </div>
        );
      })}
    </div>
  );
}

const followKeys = (listener: () => void) => getHotkeyManager().registrations.subscribe(listener).unsubscribe;

/** Until when the next key counts for a sequence that has begun; 0 when none has. */
function readDeadline(): number {
  let latest = 0;
  for (const registration of getHotkeyManager().registrations.state.values()) {
    if (registration.kind !== "sequence" || registration.currentIndex === 0) continue;
    const { meta, enabled, timeout = TIMEOUT } = registration.options;
    if (meta?.group === GROUP && enabled !== false) latest = Math.max(latest, registration.lastKeyTime + timeout);
  }
  return latest;
}

/** Whether a sequence has begun and can still be completed. */
function useIsGoing(): boolean {
  const [expiredAt, setExpiredAt] = useState(0);
  const deadline = useSyncExternalStore(followKeys, readDeadline);
  useEffect(() => {
    if (deadline === 0) return;
    const timer = setTimeout(() => setExpiredAt(deadline), Math.max(0, deadline - Date.now()));
    return () => clearTimeout(timer);
  }, [deadline]);
  return deadline > expiredAt;
}
