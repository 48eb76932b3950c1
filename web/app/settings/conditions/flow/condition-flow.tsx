import type { MouseEvent, ReactNode } from "react";
import { Canvas } from "@/components/canvas/canvas";
import type { Flow } from "./build-flow";
import { type CanvasEdge, edgeTypes } from "./canvas-edges";
import { type CanvasNode, canvasNodes, nodeTypes } from "./canvas-nodes";
import { type ManualReviewRequest, ManualReviews } from "./manual-review-menu";
import { CardsOpenContext } from "./plan-node-chrome";

interface ConditionFlowProps extends Flow {
  /** Whether the member can move the drawing with pointer, wheel and touch. */
  isInteractive: boolean;
  onNodeClick?: (event: MouseEvent, node: { id: string }) => void;
  /** Without this callback reviews are read-only. */
  onManualReviewChange?: (request: ManualReviewRequest) => Promise<void>;
  /** Shown over the drawing. */
  children?: ReactNode;
}

/** Draws how a condition can be satisfied. Needs its own `CanvasProvider` around it. */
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
