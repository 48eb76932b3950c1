import type { MouseEvent, ReactNode } from "react";
import { Canvas } from "@/components/canvas/canvas";
import type { Flow } from "./build-flow";
import { type CanvasEdge, edgeTypes } from "./canvas-edges";
import { type CanvasNode, canvasNodes, nodeTypes } from "./canvas-nodes";
import { type ManualReviewRequest, ManualReviews } from "./manual-review-menu";
import { CardsOpenContext } from "./plan-node-chrome";

interface ConditionFlowProps extends Flow {
  /** Pointer, wheel and touch move the drawing. */
  isInteractive: boolean;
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
  onNodeClick,
  onManualReviewChange,
  children,
}: ConditionFlowProps) {
  return (
    <CardsOpenContext value={onNodeClick !== undefined}>
      <ManualReviews
        routes={initialEdges.flatMap(({ data }) => data?.route ?? [])}
        onManualReviewChange={onManualReviewChange}
      >
        <Canvas<CanvasNode, CanvasEdge>
          nodes={canvasNodes({ initialNodes, initialEdges })}
          edges={initialEdges}
          nodeTypes={nodeTypes}
          edgeTypes={edgeTypes}
          isMovable={isInteractive}
          onNodeClick={onNodeClick}
        >
          {children}
        </Canvas>
      </ManualReviews>
    </CardsOpenContext>
  );
}
