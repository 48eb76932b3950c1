import { SortableKeyboardPlugin } from "@dnd-kit/dom/sortable";
import { useDragOperation } from "@dnd-kit/react";
import { useSortable } from "@dnd-kit/react/sortable";
import type { ComponentProps, ReactNode } from "react";
import type { MovedStep } from "./drag-announcements";
import { SequenceDayItem } from "./sequence-day";

interface StepData extends MovedStep {
  indicatorIcon: ReactNode;
}

// The library's sorting is left out: rows stay in place until the step is dropped.
const plugins = [SortableKeyboardPlugin];

type SequenceDraggableStepProps = Omit<ComponentProps<typeof SequenceDayItem>, "id"> & {
  id: string;
  /** Place in the whole sequence, from 0. */
  index: number;
  indicatorIcon: ReactNode;
};

/** A step that can be moved by mouse and by keyboard. The card itself is the handle. */
export function SequenceDraggableStep({ id, index, indicatorIcon, ...props }: SequenceDraggableStepProps) {
  const data: StepData = { indicatorIcon, index, label: props.label };
  const { ref, handleRef, isDragging, isDropTarget } = useSortable<StepData>({ id, index, data, plugins });
  const { source } = useDragOperation<StepData>();
  const dragged = isDropTarget && source && source.id !== id ? (source.data as StepData) : undefined;
  return (
    <div ref={ref} data-sequence-layout-id={`step:${id}`} className="relative">
      <SequenceDayItem
        ref={handleRef}
        data-dragging={isDragging ? "" : undefined}
        {...props}
        className="data-dragging:opacity-50"
      />
      {dragged && <DropIndicator icon={dragged.indicatorIcon} isAbove={index < dragged.index} />}
    </div>
  );
}

/** Shows on which side of a row the dragged step would land. */
const DropIndicator = ({ icon, isAbove }: { icon: ReactNode; isAbove: boolean }) => (
  <div
    aria-hidden="true"
    data-slot="drop-indicator"
    data-side={isAbove ? "above" : "below"}
    className="pointer-events-none absolute inset-x-0 z-10 h-0.5 rounded-full bg-app-blue data-[side=above]:-top-2 data-[side=below]:-bottom-2"
  >
    <span className="absolute start-0 top-1/2 flex size-5 -translate-y-1/2 items-center justify-center rounded-full bg-app-blue text-white [&_svg]:size-2.5">
      {icon}
    </span>
  </div>
);
