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

/** Around each drawing and its controls: they share one view. Two drawings need two. */
export const CanvasProvider = ReactFlowProvider;

export type CanvasProps<NodeType extends Node, EdgeType extends Edge> = ReactFlowProps<NodeType, EdgeType> & {
  /** Pointer, wheel and touch move and zoom the drawing. Its buttons always do. */
  isMovable: boolean;
};

/** Around the boxes. Beyond it the wheel would take them all out of sight. */
const ROOM = 100;

function reachOf(nodes: Node[]): CoordinateExtent {
  const { x, y, width, height } = getNodesBounds(nodes);
  return [
    [x - ROOM, y - ROOM],
    [x + width + ROOM, y + height + ROOM],
  ];
}

/**
 * Draws boxes and their connections on a plane that is moved and zoomed. Nothing on it is moved, chosen or connected by
 * hand; what a box offers is its own. Controls on it have the classes `nodrag nopan`.
 */
export function Canvas<NodeType extends Node = Node, EdgeType extends Edge = Edge>({
  isMovable,
  children,
  nodes = [],
  ...props
}: CanvasProps<NodeType, EdgeType>) {
  const { reveal } = useCanvasView();
  const followFocus = ({ target }: FocusEvent) => {
    // Whoever clicks sees what is clicked.
    if (target.matches(":focus-visible") && target.closest(".react-flow__viewport")) reveal(target);
  };
  const press = useRef({ x: 0, y: 0 });
  const ignoreDrags = (event: MouseEvent) => {
    const distance = Math.hypot(event.clientX - press.current.x, event.clientY - press.current.y);
    // Whoever pulls at a locked drawing doesn't want to open what is under the pointer. Keys have no place.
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
