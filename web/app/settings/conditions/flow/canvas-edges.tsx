import type { FulfillmentRoute } from "@velto/conditions/model";
import {
  BaseEdge,
  BezierEdge,
  type Edge,
  EdgeLabelRenderer,
  type EdgeProps,
  getSmoothStepPath,
  type InternalNode,
  type Position,
  useInternalNode,
} from "@xyflow/react";
import { type Box, getEdgeParams, placeLabel } from "./edge-params";
import { ManualReviewTrigger, REVIEW_LABEL } from "./manual-review-menu";

export type CanvasEdge = Edge<{ route?: FulfillmentRoute }>;

/** The connector from a route that failed to the next one. */
function FallbackEdge({ data: _route, label: _label, ...ends }: EdgeProps<CanvasEdge>) {
  const [path] = getSmoothStepPath(ends);
  const { sourceX, sourceY } = ends;
  return (
    <>
      <BaseEdge path={path} interactionWidth={0} style={{ stroke: "var(--color-app-red)" }} />
      <EdgeLabelRenderer>
        <div
          style={{ transform: `translate(${sourceX}px, ${sourceY}px) translateX(-50%)` }}
          className="nodrag nopan pointer-events-auto absolute bg-background px-1 pt-2 text-xs whitespace-nowrap text-muted-foreground"
        >
          if failed or skipped
        </div>
      </EdgeLabelRenderer>
    </>
  );
}

const boxOf = ({ measured, internals: { positionAbsolute } }: InternalNode): Box => ({
  ...positionAbsolute,
  width: measured.width ?? 1,
  height: measured.height ?? 1,
});

/** The circle is drawn larger than its box. */
const around = ({ x, y, width, height }: Box): Box => ({
  x: x - 12,
  y: y - 12,
  width: width + 24,
  height: height + 24,
});

/** The connector from a route to the end of the flow, with its review. */
function SuccessEdge({ source, target, sourceX, sourceY, sourcePosition, data }: EdgeProps<CanvasEdge>) {
  const from = useInternalNode(source);
  const to = useInternalNode(target);
  if (!from || !to) return null;
  const { tx, ty, targetSide } = getEdgeParams(boxOf(from), boxOf(to));
  const [path, x, y] = getSmoothStepPath({
    sourceX,
    sourceY,
    sourcePosition,
    targetX: tx,
    targetY: ty,
    targetPosition: targetSide as Position,
  });
  const route = data?.route;
  const place = route?.manualReview ? placeLabel({ x, y }, REVIEW_LABEL, boxOf(from), around(boxOf(to))) : { x, y };
  // A label that was moved above its line stays connected to it by a thin line.
  const thread = place.y < y ? `M${x} ${place.y}V${y}` : "";
  return (
    <>
      <BaseEdge
        path={path + thread}
        interactionWidth={0}
        style={{ stroke: "var(--color-app-green)", strokeWidth: 1 }}
      />
      {route && (
        <EdgeLabelRenderer>
          <div
            style={{ transform: `translate(${place.x}px, ${place.y}px) translate(-50%, -50%)` }}
            className="group/label nodrag nopan pointer-events-auto absolute flex size-36 items-center justify-center"
          >
            <ManualReviewTrigger route={route} />
          </div>
        </EdgeLabelRenderer>
      )}
    </>
  );
}

export const edgeTypes = { standard: BezierEdge, fallback: FallbackEdge, success: SuccessEdge };
