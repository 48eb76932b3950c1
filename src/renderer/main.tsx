import "@velto/ui/styles.css";
import { AnchoredToastProvider, ToastProvider } from "@velto/ui/components/toast";
import { createRoot } from "react-dom/client";
import { Theme } from "./theme";
import { App } from "./workspace/app";

const root = document.getElementById("root");
if (!root) throw new Error("Missing desktop root.");
// The dialer may wait for hours beside another program, so animations pause while the window isn't in use.
for (const type of ["focus", "blur"])
  window.addEventListener(type, () => document.documentElement.toggleAttribute("data-away", type === "blur"));

createRoot(root, {
  // React's own message is only a number; the original error is logged beside it.
  onRecoverableError: (error, { componentStack }) =>
    console.error("Drawn again after a failure:", (error instanceof Error && error.cause) || error, componentStack),
}).render(
  <Theme>
    <ToastProvider>
      <AnchoredToastProvider>
        <App />
      </AnchoredToastProvider>
    </ToastProvider>
  </Theme>,
);
