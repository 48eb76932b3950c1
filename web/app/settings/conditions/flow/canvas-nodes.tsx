import type { ConditionPlanNode } from "@velto/conditions/model";
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { Play16 } from "@velto/ui/components/icons/16px/play";
import { cn } from "@velto/ui/lib/parts/cn";
import { Handle, type Node, type NodeProps, type Position } from "@xyflow/react";
import type { Flow } from "./build-flow";
import { ConditionPlanNodeChrome } from "./plan-node-chrome";

type RouteNode = Node<{ plan: ConditionPlanNode; canFail: boolean }>;
type EndNode = Node<{ kind: "start" | "satisfied" }>;
export type CanvasNode = RouteNode | EndNode;

/**
 * Converts the laid out flow for the canvas. Sizes and connection points are known, so the canvas needs to measure
 * nothing.
 */
export function canvasNodes({ initialNodes, initialEdges }: Flow): CanvasNode[] {
  const failing = new Set(initialEdges.filter(({ type }) => type === "fallback").map(({ source }) => source));
  return initialNodes.map((node): CanvasNode => {
    const { id, type, position, width, height } = node;
    const handles = node.handles.map(({ side, ...handle }) => ({
      ...handle,
      position: side as Position,
      width: 0,
      height: 0,
    }));
    const placed = { id, type, position, width, height, handles, measured: { width, height } };
    return node.type === "boundary_node"
      ? { ...placed, data: node.data }
      : { ...placed, data: { plan: node.data, canFail: failing.has(id) } };
  });
}

/** A point without size: the canvas ends connectors at the outer edge of an element. */
const POINT = { width: 0, height: 0, minWidth: 0, minHeight: 0, border: 0 };

interface DotProps {
  id?: "fallback" | "success";
  type: "source" | "target";
  side: "left" | "right" | "bottom";
  /** Colour of the dot; without it the dot is invisible. */
  className?: string;
}

const Dot = ({ side, className, ...handle }: DotProps) => (
  <Handle {...handle} position={side as Position} isConnectable={false} style={POINT} className="-z-10">
    {className && <span className={cn("absolute size-3 -translate-1/2 rounded-full", className)} />}
  </Handle>
);

/** The ends of connectors, half under the card. */
function FulfillmentRouteHandles({ canFail }: { canFail: boolean }) {
  return (
    <>
      <Dot type="target" side="left" className="bg-muted-foreground" />
      <Dot id="fallback" type="source" side="bottom" className={canFail ? "bg-app-red" : undefined} />
      <Dot id="success" type="source" side="right" className="bg-app-green" />
    </>
  );
}

function FulfillmentRouteNode({ data: { plan, canFail } }: NodeProps<RouteNode>) {
  return (
    <>
      <FulfillmentRouteHandles canFail={canFail} />
      <ConditionPlanNodeChrome node={plan} isRoot />
    </>
  );
}

function BoundaryNode({ data: { kind } }: NodeProps<EndNode>) {
  const isStart = kind === "start";
  const Icon = isStart ? Play16 : Checkmark;
  return (
    <div className="size-full">
      <div
        role="img"
        aria-label={isStart ? "Start" : "Condition satisfied"}
        className={cn(
          "absolute -inset-2 flex items-center justify-center rounded-full ring-1",
          isStart
            ? "bg-secondary text-muted-foreground ring-border-strong"
            : "bg-[color-mix(in_srgb,var(--color-app-green)_16%,var(--background))] text-success ring-app-green",
        )}
      >
        <Icon className="size-4" />
      </div>
      <Dot {...(isStart ? { type: "source", side: "right" } : { type: "target", side: "left" })} />
    </div>
  );
}

export const nodeTypes = {
  all_group: FulfillmentRouteNode,
  any_group: FulfillmentRouteNode,
  sequence_group: FulfillmentRouteNode,
  document_requirement: FulfillmentRouteNode,
  verification_requirement: FulfillmentRouteNode,
  confirmation_requirement: FulfillmentRouteNode,
  boundary_node: BoundaryNode,
};
