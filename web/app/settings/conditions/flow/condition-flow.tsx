import type { PrebuiltConditionCode } from "@velto/conditions/templates";
import type { MouseEvent, ReactNode } from "react";
import { Canvas } from "@/components/canvas/canvas";
import type { Flow } from "./build-flow";
import { type CanvasEdge, edgeTypes } from "./canvas-edges";
import { type CanvasNode, canvasNodes, nodeTypes } from "./canvas-nodes";
import { ManualReviewContext, type ManualReviewRequest } from "./manual-review-menu";
import { CardsOpenContext } from "./plan-node-chrome";
import { UseTemplatePanel } from "./use-template-panel";

interface ConditionFlowProps extends Flow {
  /** Pointer, wheel and touch move the drawing. */
  isInteractive: boolean;
  /** The library template that is shown: it can be copied from here. */
  templateCode?: PrebuiltConditionCode;
  onNodeClick?: (event: MouseEvent, node: { id: string }) => void;
  /** Without it reviews can be looked at, not changed. */
  onManualReviewChange?: (request: ManualReviewRequest) => Promise<void>;
  /** Lies over the drawing. */
  children?: ReactNode;
}

/** How a condition can be satisfied, as a drawing. Needs a `CanvasProvider` of its own around it. */
export function ConditionFlow({
  initialNodes,
  initialEdges,
  isInteractive,
  templateCode,
  onNodeClick,
  onManualReviewChange,
  children,
}: ConditionFlowProps) {
  return (
    <CardsOpenContext value={onNodeClick !== undefined}>
      <ManualReviewContext value={onManualReviewChange}>
        <Canvas<CanvasNode, CanvasEdge>
          nodes={canvasNodes({ initialNodes, initialEdges })}
          edges={initialEdges}
          nodeTypes={nodeTypes}
          edgeTypes={edgeTypes}
          isMovable={isInteractive || templateCode !== undefined}
          onNodeClick={onNodeClick}
        >
          {children}
          {templateCode && <UseTemplatePanel templateCode={templateCode} />}
        </Canvas>
      </ManualReviewContext>
    </CardsOpenContext>
  );
}
