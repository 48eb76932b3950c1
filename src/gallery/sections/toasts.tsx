/*
 * Shows a row of buttons that raise sample toasts, so each kind can be tried by hand. Clicks call
 * add on one of two imported managers: toastManager for ordinary toasts, anchoredToastManager for
 * those tied to an element. The buttons sit inside both providers, and the component keeps no
 * state of its own beyond a ref to one button.
 */
import { Button } from "@velto/ui/components/button";
import { anchoredToastManager, AnchoredToastProvider, toastManager, ToastProvider } from "@velto/ui/components/toast";
import { useRef } from "react";
import type { GallerySection } from "../section";

/**
 * Each key serves as the toast's type, the React key and the end of the button's label, so a new
 * entry brings its own button. The entry success, for example, gives "Show success".
 */
const KINDS = {
  error: { title: "Couldn't Save Escrow", description: "Try saving the change again." },
  info: { title: "New Document", description: "Dana Whitfield uploaded two bank statements." },
  loading: { title: "Running Findings", description: undefined },
  success: { title: "Password Updated", description: undefined },
  warning: { title: "Microphone Muted", description: "Callers can't hear you." },
} as const;

function Toasts() {
  // Read only in the click handler, when React has already attached the button; during the first
  // render it is still null.
  const anchor = useRef<HTMLButtonElement>(null);
  return (
    <ToastProvider>
      <AnchoredToastProvider>
        <div className="flex max-w-2xl flex-wrap gap-2">
          {Object.entries(KINDS).map(([type, texts]) => (
            <Button key={type} variant="outline" onClick={() => toastManager.add({ type, timeout: 0, ...texts })}>
              Show {type}
            </Button>
          ))}
          <Button
            variant="outline"
            onClick={() =>
              toastManager.add({
                title: "Loan Archived",
                timeout: 0,
                actionProps: { children: "Undo", onClick: () => toastManager.add({ title: "Loan Restored" }) },
              })
            }
          >
            With an action
          </Button>
          <Button
            variant="outline"
            onClick={() => {
              // Both calls pass the id "run", which ties the later toast to this one. The second
              // comes 1500 ms after the click.
              toastManager.add({ id: "run", type: "loading", title: "Running Findings", description: "Loan NL-214" });
              setTimeout(() => toastManager.add({ id: "run", type: "success", title: "Findings Passed" }), 1500);
            }}
          >
            Run and replace
          </Button>
          <Button
            ref={anchor}
            variant="outline"
            onClick={() =>
              anchoredToastManager.add({
                id: "copied",
                title: "Copied",
                timeout: 4000,
                positionerProps: { anchor: anchor.current },
                data: { tooltipStyle: true },
              })
            }
          >
            Copy
          </Button>
          <Button
            variant="outline"
            onClick={(event) =>
              anchoredToastManager.add({
                type: "error",
                title: "Couldn't Copy",
                description: "Select the text and copy it by hand.",
                timeout: 4000,
                positionerProps: { anchor: event.currentTarget, side: "bottom" },
              })
            }
          >
            Fail beside the button
          </Button>
        </div>
      </AnchoredToastProvider>
    </ToastProvider>
  );
}

export const section: GallerySection = { title: "Toasts", group: "Feedback", Component: Toasts };
