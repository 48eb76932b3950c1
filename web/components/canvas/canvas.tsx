import {
  Background,
  type CoordinateExtent,
  type Edge,
  getNodesBounds,
  type Node,
  ReactFlow,
  type ReactFlowProps,
  ReactFlowProvider,
} from "@xyflow/react";
import { type FocusEvent, type MouseEvent, useRef } from "react";
import "./canvas.css";
import { FIT, useCanvasView } from "./use-canvas-view";

/** Wraps a drawing and its controls, which share one view. Two drawings need two providers. */
export const CanvasProvider = ReactFlowProvider;

export type CanvasProps<NodeType extends Node, EdgeType extends Edge> = ReactFlowProps<NodeType, EdgeType> & {
  /** Whether pointer, wheel and touch move and zoom the drawing. Its zoom buttons always work. */
  isMovable: boolean;
};

/** Space around the boxes. The drawing can't be moved further, so that the boxes never leave the view. */
const ROOM = 100;

function reachOf(nodes: Node[]): CoordinateExtent {
  const { x, y, width, height } = getNodesBounds(nodes);
  return [
    [x - ROOM, y - ROOM],
    [x + width + ROOM, y + height + ROOM],
  ];
}

/**
 * Draws boxes and their connections on a plane that can be moved and zoomed. The boxes themselves can't be moved,
 * selected or connected by hand. Controls on the drawing have the classes `nodrag nopan`.
 */
export function Canvas<NodeType extends Node = Node, EdgeType extends Edge = Edge>({
  isMovable,
  children,
  nodes = [],
  ...props
}: CanvasProps<NodeType, EdgeType>) {
  const { reveal } = useCanvasView();
  const followFocus = ({ target }: FocusEvent) => {
    // An element that was clicked is visible already; only move the drawing for keyboard focus.
    if (target.matches(":focus-visible") && target.closest(".react-flow__viewport")) reveal(target);
  };
  const press = useRef({ x: 0, y: 0 });
  const ignoreDrags = (event: MouseEvent) => {
    const distance = Math.hypot(event.clientX - press.current.x, event.clientY - press.current.y);
    // A member who drags across a locked drawing doesn't want to open the box under the pointer. Clicks by keyboard
    // have no position.
    if (event.detail > 0 && distance > 4) event.stopPropagation();
  };
  return (
    <ReactFlow<NodeType, EdgeType>
      nodes={nodes}
      translateExtent={reachOf(nodes)}
      fitView
      fitViewOptions={FIT}
      minZoom={0.25}
      maxZoom={1.25}
      panOnDrag={isMovable}
      panOnScroll={isMovable}
      zoomOnScroll={isMovable}
      zoomOnPinch={isMovable}
      zoomOnDoubleClick={isMovable}
      preventScrolling={isMovable}
      nodesDraggable={false}
      nodesConnectable={false}
      nodesFocusable={false}
      edgesFocusable={false}
      elementsSelectable={false}
      selectionOnDrag={false}
      selectionKeyCode={null}
      multiSelectionKeyCode={null}
      deleteKeyCode={null}
      panActivationKeyCode={null}
      disableKeyboardA11y
      proOptions={{ hideAttribution: true }}
      onFocus={followFocus}
      onPointerDownCapture={({ clientX: x, clientY: y }) => (press.current = { x, y })}
      onClickCapture={ignoreDrags}
      {...props}
    >
      <Background />
      {children}
    </ReactFlow>
  );
}
