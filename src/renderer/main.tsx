import "@velto/ui/styles.css";
import { AnchoredToastProvider, ToastProvider } from "@velto/ui/components/toast";
import { createRoot } from "react-dom/client";
import { Theme } from "./theme";
import { App } from "./workspace/app";

const root = document.getElementById("root");
if (!root) throw new Error("Missing desktop root.");
createRoot(root).render(
  <Theme>
    <ToastProvider>
      <AnchoredToastProvider>
        <App />
      </AnchoredToastProvider>
    </ToastProvider>
  </Theme>,
);
