import "@velto/ui/styles.css";
import { AnchoredToastProvider, ToastProvider } from "@velto/ui/components/toast";
import { createRoot } from "react-dom/client";
import { Theme } from "./theme";
import { App } from "./workspace/app";

const root = document.getElementById("root");
if (!root) throw new Error("Missing desktop root.");
// A dialer may wait for hours beside another program: what only moves to be looked at rests meanwhile.
for (const type of ["focus", "blur"])
  window.addEventListener(type, () => document.documentElement.toggleAttribute("data-away", type === "blur"));

createRoot(root, {
  // React's own report is a number; what was thrown stands beside it.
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
