import { Panel } from "@xyflow/react";
import { Button } from "@velto/ui/components/button";
import { Group, GroupSeparator } from "@velto/ui/components/group";
import { FullScreen16 } from "@velto/ui/components/icons/16px/full-screen";
import { Locked16 } from "@velto/ui/components/icons/16px/locked";
import { Minus16 } from "@velto/ui/components/icons/16px/minus";
import { Plus } from "@velto/ui/components/icons/16px/plus";
import { Unlocked16 } from "@velto/ui/components/icons/16px/unlocked";
import { Tip, TipPopup, TipTrigger } from "@velto/ui/components/tip";
import { type ComponentProps, Fragment } from "react";
import { useCanvasView } from "./use-canvas-view";

interface CanvasControlsProps {
  /** Names the group: "Flow controls". */
  label: string;
  isMovable: boolean;
  onMovableChange: (isMovable: boolean) => void;
}

/** Zoom and lock, in the lower left corner of a `Canvas`. */
export function CanvasControls({ label, isMovable, onMovableChange }: CanvasControlsProps) {
  const { fitView, zoomIn, zoomOut } = useCanvasView();
  const buttons: (ComponentProps<typeof Button> & { name: string })[] = [
    { name: "Zoom in", onClick: zoomIn, children: <Plus /> },
    { name: "Zoom out", onClick: zoomOut, children: <Minus16 /> },
    { name: "Fit to view", onClick: fitView, children: <FullScreen16 /> },
    {
      name: isMovable ? "Lock diagram" : "Unlock diagram",
      onClick: () => onMovableChange(!isMovable),
      "aria-pressed": !isMovable,
      children: isMovable ? <Unlocked16 /> : <Locked16 />,
    },
  ];
  return (
    <Panel position="bottom-left">
      <Group orientation="vertical" aria-label={label}>
        {buttons.map(({ name, ...button }, index) => (
          <Fragment key={index}>
            {index > 0 && <GroupSeparator orientation="horizontal" />}
            <Tip>
              <TipTrigger
                render={
                  <Button
                    variant="outline"
                    size="icon"
                    aria-label={name}
                    data-pressed={button["aria-pressed"] ? "" : undefined}
                    {...button}
                  />
                }
              />
              <TipPopup side="right">{name}</TipPopup>
            </Tip>
          </Fragment>
        ))}
      </Group>
    </Panel>
  );
}
