import type { ConditionPlanNode } from "@velto/conditions/model";

export interface Size {
  width: number;
  height: number;
}

export interface FlowHandle {
  id?: "fallback" | "success";
  type: "source" | "target";
  side: "left" | "right" | "bottom";
  x: number;
  y: number;
}

interface Placed extends Size {
  id: string;
  position: { x: number; y: number };
  handles: FlowHandle[];
}

const ROUTE_NODE_TYPES = {
  all: "all_group",
  any: "any_group",
  sequence: "sequence_group",
  document: "document_requirement",
  verification: "verification_requirement",
  confirmation: "confirmation_requirement",
} as const;

export interface RouteFlowNode extends Placed {
  type: (typeof ROUTE_NODE_TYPES)[ConditionPlanNode["type"]];
  data: ConditionPlanNode;
}

export interface BoundaryFlowNode extends Placed {
  type: "boundary_node";
  data: { kind: "start" | "satisfied" };
}

export type FlowNode = RouteFlowNode | BoundaryFlowNode;

// Cards are drawn in exactly these sizes, so that the canvas needs to measure nothing.
export const CARD: Size = { width: 250, height: 75 };
export const BOUNDARY: Size = { width: 25, height: 25 };
export const NODE_DISTANCE = 50;
export const GROUP_GAP = 8;
export const GROUP_MARGIN = 8;
export const OPTION_GAP = 48;
/** Above the options stand their labels. */
export const OPTION_LABEL_MARGIN = 32;

export function measureNode(node: ConditionPlanNode): Size {
  if (!("children" in node)) return CARD;
  const sizes = node.children.map(measureNode);
  const widths = sizes.map((size) => size.width);
  const heights = sizes.map((size) => size.height);
  const gaps = (gap: number) => gap * Math.max(0, sizes.length - 1);
  const margins = 2 * GROUP_MARGIN;
  switch (node.type) {
    case "all":
      return { width: largest(widths) + margins, height: sum(heights) + gaps(GROUP_GAP) + margins };
    case "sequence":
      return { width: sum(widths) + gaps(GROUP_GAP) + margins, height: largest(heights) + margins };
    case "any":
      return {
        width: sum(widths) + gaps(OPTION_GAP) + margins,
        height: largest(heights) + OPTION_LABEL_MARGIN + GROUP_MARGIN,
      };
  }
}

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);
const largest = (values: number[]) => Math.max(0, ...values);

export const getNextNodeX = ({ position, width = CARD.width }: Partial<Size> & Pick<Placed, "position">): number =>
  position.x + width + NODE_DISTANCE;
export const getNextNodeY = ({ position, height = CARD.height }: Partial<Size> & Pick<Placed, "position">): number =>
  position.y + height + NODE_DISTANCE;

export const routeNodeHandles = ({ width, height }: Size): FlowHandle[] => [
  { type: "target", side: "left", x: 0, y: height / 2 },
  { id: "fallback", type: "source", side: "bottom", x: width / 2, y: height },
  { id: "success", type: "source", side: "right", x: width, y: height / 2 },
];

export const boundaryNodeHandles = ({ kind, width, height }: Size & BoundaryFlowNode["data"]): FlowHandle[] => [
  kind === "start"
    ? { type: "source", side: "right", x: width, y: height / 2 }
    : { type: "target", side: "left", x: 0, y: height / 2 },
];

export const boundaryNode = (
  id: "start" | "end",
  kind: BoundaryFlowNode["data"]["kind"],
  position: Placed["position"],
): BoundaryFlowNode => ({
  id,
  type: "boundary_node",
  data: { kind },
  position,
  ...BOUNDARY,
  handles: boundaryNodeHandles({ kind, ...BOUNDARY }),
});

/** Routes descend like stairs: each one starts right of and below the one that has to fail before it. */
export function planNode({
  data,
  id = `${data.type}:${data.key}`,
  previousNode,
  previousConnectionFailed,
}: {
  data: ConditionPlanNode;
  id?: string;
  previousNode: FlowNode;
  previousConnectionFailed: boolean;
}): RouteFlowNode {
  if (!Object.hasOwn(ROUTE_NODE_TYPES, data.type)) throw new Error("Unsupported condition plan node");
  const size = measureNode(data);
  return {
    id,
    type: ROUTE_NODE_TYPES[data.type],
    data,
    position: {
      x: getNextNodeX(previousNode),
      y: previousConnectionFailed ? getNextNodeY(previousNode) : previousNode.position.y,
    },
    ...size,
    handles: routeNodeHandles(size),
  };
}
