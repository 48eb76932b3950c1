import { Accessibility, type Draggable, type Droppable } from "@dnd-kit/dom";

/** What screen readers hear about a step while it is moved. */
export interface MovedStep extends Record<string, unknown> {
  label: string;
  /** Place in the whole sequence, from 0. */
  index: number;
}

type Place = Draggable | Droppable | null;

const stepOf = (place: Place) => place?.data as MovedStep | undefined;
const position = (place: Place) => `step ${(stepOf(place)?.index ?? 0) + 1}`;
const held = (source: Place) => `Moving ${stepOf(source)?.label}, ${position(source)}.`;

const texts: ConstructorParameters<typeof Accessibility>[1] = {
  screenReaderInstructions: {
    draggable: "Press Space to move the step with the arrow keys. Space drops it, Escape puts it back.",
  },
  announcements: {
    dragstart: ({ operation: { source } }) => held(source),
    dragover: ({ operation: { source, target } }) =>
      target && target.id !== source?.id ? `To ${position(target)}.` : held(source),
    dragend: ({ operation: { source, target }, canceled }) =>
      canceled || !target
        ? `${stepOf(source)?.label} stays ${position(source)}.`
        : `${stepOf(source)?.label} is now ${position(target)}.`,
  },
};

/** Tells screen readers where the step would land. The library's own texts would read out ids. */
export const dragAnnouncements = Accessibility.configure(texts);
