import type {
  ConditionFulfillment,
  ConditionTemplateStep,
  FlatConditionFulfillment,
  FulfillmentRoute,
} from "@velto/conditions/model";
import { boundaryNode, type FlowNode, getNextNodeX, NODE_DISTANCE, planNode } from "./flow-nodes";
import { toFulfillmentPlan } from "./fulfillment-plan";

export interface FlowEdge {
  id: string;
  source: string;
  target: string;
  sourceHandle?: "fallback" | "success";
  type: "standard" | "fallback" | "success";
  data?: { route: FulfillmentRoute };
}

export interface Flow {
  initialNodes: FlowNode[];
  initialEdges: FlowEdge[];
}

/** Places the routes of a condition between a start and an end, from left to right. */
function buildFlow(fulfillment: ConditionFulfillment, nodeIdsByStepKey?: ReadonlyMap<string, string>): Flow {
  if (fulfillment.selection.type !== "ordered_fallback") return { initialNodes: [], initialEdges: [] };
  const nodes: FlowNode[] = [boundaryNode("start", "start", { x: 0, y: 0 })];
  const routesByNodeId = new Map<string, FulfillmentRoute>();
  for (const [index, route] of fulfillment.routes.entries()) {
    const node = planNode({
      data: route.plan,
      id: nodeIdsByStepKey?.get(route.plan.key),
      previousNode: nodes[index]!,
      previousConnectionFailed: index > 0,
    });
    routesByNodeId.set(node.id, route);
    nodes.push(node);
  }
  const last = nodes.at(-1)!;
  const x = nodes.length > 1 ? getNextNodeX(last) : NODE_DISTANCE;
  nodes.push(boundaryNode("end", "satisfied", { x, y: 0 }));
  return { initialNodes: nodes, initialEdges: getEdgesForNodes(nodes, routesByNodeId) };
}

/** The flow of a stored template; its nodes carry the ids of the stored steps. */
const buildFlowFromTemplate = (
  fulfillment: FlatConditionFulfillment,
  steps: readonly (ConditionTemplateStep & { _id: string })[],
): Flow => buildFlow(toFulfillmentPlan(fulfillment, steps), new Map(steps.map((step) => [step.key, step._id])));

/** The condition builder: flows of library templates and of stored ones. */
export const cb = { buildFlow, buildFlowFromTemplate };

export function getEdgesForNodes(
  nodes: readonly FlowNode[],
  routesByNodeId: ReadonlyMap<string, FulfillmentRoute>,
): FlowEdge[] {
  const end = nodes.at(-1)!;
  return nodes.slice(0, -1).flatMap((node, index): FlowEdge[] => {
    const next = nodes[index + 1]!;
    const route = routesByNodeId.get(node.id);
    if (!route) return [{ id: `${node.id} -> ${next.id}`, source: node.id, target: next.id, type: "standard" }];
    const success = (name: string): FlowEdge => ({
      id: `${name}:${node.id} -> ${end.id}`,
      source: node.id,
      sourceHandle: "success",
      target: end.id,
      type: "success",
      data: { route },
    });
    if (next === end) return [success("end")];
    const fallback: FlowEdge = {
      id: `fail:${node.id} -> ${next.id}`,
      source: node.id,
      sourceHandle: "fallback",
      target: next.id,
      type: "fallback",
    };
    return [fallback, success("success")];
  });
}
