import "@velto/ui/styles.css";
import { allOf, anyOf, document as file, orderedFallback, route, verification } from "@velto/conditions/builders";
import { anyApproval, manualReviewAlways } from "@velto/conditions/review-policy";
import { createRoot } from "react-dom/client";
import { CanvasProvider } from "@/components/canvas/canvas";
import { cb } from "@/app/settings/conditions/flow/build-flow";
import { ConditionFlow } from "@/app/settings/conditions/flow/condition-flow";
import { appears, nextFrame } from "./frames";

const review = manualReviewAlways({ approvalPolicy: anyApproval({ roles: ["processor", "underwriter"] }) });

/** 50 routes of four cards each, every second one with a review. */
const fulfillment = orderedFallback({
  routes: Array.from({ length: 50 }, (_, index) =>
    route(
      `Route ${index + 1}`,
      anyOf([allOf([file("paystub"), file("w2")]), allOf([file("written_voe"), verification("verbal_voe")])]),
      { manualReview: index % 2 ? review : undefined },
    ),
  ),
});

/** What the measuring program calls. */
export interface ConditionsPage {
  /** Milliseconds until the whole flow is drawn. */
  open: () => Promise<number>;
  close: () => Promise<void>;
  /** Lengths of the frames, in milliseconds, while a wheel moves or zooms the flow, or does nothing. */
  turn: (what: "pan" | "zoom" | "rest", milliseconds: number) => Promise<number[]>;
}

declare global {
  interface Window {
    conditionsPage: ConditionsPage;
  }
}

const container = document.getElementById("root")!;
let root = createRoot(container);

function Page() {
  return (
    <div className="h-dvh">
      <CanvasProvider>
        <ConditionFlow
          {...cb.buildFlow(fulfillment)}
          isInteractive
          onNodeClick={() => {}}
          onManualReviewChange={async () => {}}
        />
      </CanvasProvider>
    </div>
  );
}

window.conditionsPage = {
  close: async () => {
    root.unmount();
    root = createRoot(container);
    await nextFrame();
    await nextFrame();
  },
  open: async () => {
    const start = performance.now();
    root.render(<Page />);
    await appears(() => container.querySelectorAll(".react-flow__edge").length === 100);
    // Drawn is what the next frame begins after.
    await nextFrame();
    return performance.now() - start;
  },
  turn: async (what, milliseconds) => {
    const pane = container.querySelector(".react-flow__pane")!;
    const frames: number[] = [];
    let last = await nextFrame();
    const begin = last;
    while (last < begin + milliseconds) {
      // Back and forth, a second each way.
      const way = Math.floor((last - begin) / 1000) % 2 ? -1 : 1;
      const wheel = { deltaY: 40 * way, deltaX: what === "pan" ? 60 * way : 0, ctrlKey: what === "zoom" };
      const place = { clientX: 640, clientY: 420, bubbles: true, cancelable: true };
      if (what !== "rest") pane.dispatchEvent(new WheelEvent("wheel", { ...wheel, ...place }));
      const now = await nextFrame();
      frames.push(now - last);
      last = now;
    }
    return frames;
  },
};
