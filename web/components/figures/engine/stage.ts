import { clamp, type Point, type Prism } from "./iso";
import { setReducedMotion } from "./motion";

export function mk<Tag extends keyof SVGElementTagNameMap>(
  tag: Tag,
  attributes: Record<string, string | number> = {},
  parent?: Element,
): SVGElementTagNameMap[Tag] {
  const element = document.createElementNS("http://www.w3.org/2000/svg", tag);
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value));
  parent?.append(element);
  return element;
}

export type Solid = { g: SVGGElement; sil: SVGPathElement; cr: SVGPathElement };

/** The crease comes after the silhouette, whose fill would hide it. */
export function solid(parent: Element): Solid {
  const g = mk("g", {}, parent);
  return { g, sil: mk("path", { class: "sil" }, g), cr: mk("path", { class: "nf lo" }, g) };
}

export function put(shape: Solid, outline: Prism): void {
  shape.sil.setAttribute("d", outline.sil);
  shape.cr.setAttribute("d", outline.crease);
}

/** Draws a frame `dt` seconds after the last and tells whether more are wanted. */
export type Tick = (dt: number, now: number) => boolean;
export type Handle = { unregister: () => void; wake: () => void };
type Entry = { stage: Element; tick: Tick; vis: boolean; awake: boolean };

let entries: Entry[] = [];
const byStage = new Map<Element, Entry>();
let lastFrame = 0;
let request: number | undefined;
let watcher: { observer: IntersectionObserver; stop: () => void } | undefined;

function frame(now: number): void {
  const dt = clamp((now - lastFrame) / 1000, 0, 0.05);
  lastFrame = now;
  for (const entry of [...entries]) {
    if (entry.vis && entry.awake) entry.awake = entry.tick(dt, now);
  }
  request = entries.some(({ vis, awake }) => vis && awake) ? requestAnimationFrame(frame) : undefined;
}

function wake(entry: Entry): void {
  entry.awake = true;
  if (request !== undefined) return;
  lastFrame = performance.now();
  request = requestAnimationFrame(frame);
}

/** Keeps an eye on which figures are near the viewport, and on the wish for less motion. */
function watch(): NonNullable<typeof watcher> {
  const observer = new IntersectionObserver(
    (reports) => {
      for (const { target, isIntersecting } of reports) {
        const entry = byStage.get(target);
        if (!entry) continue;
        entry.vis = isIntersecting;
        if (isIntersecting) wake(entry);
      }
    },
    { rootMargin: "80px" },
  );
  const query = matchMedia("(prefers-reduced-motion: reduce)");
  const follow = () => {
    setReducedMotion(query.matches);
    entries.forEach(wake);
  };
  setReducedMotion(query.matches);
  query.addEventListener("change", follow);
  return {
    observer,
    stop: () => {
      observer.disconnect();
      query.removeEventListener("change", follow);
    },
  };
}

function unregister(entry: Entry): void {
  if (!entries.includes(entry)) return;
  entries = entries.filter((other) => other !== entry);
  // A frame that is running now passes it over.
  entry.vis = false;
  if (byStage.get(entry.stage) === entry) {
    byStage.delete(entry.stage);
    watcher?.observer.unobserve(entry.stage);
  }
  if (entries.length > 0) return;
  if (request !== undefined) cancelAnimationFrame(request);
  request = undefined;
  watcher?.stop();
  watcher = undefined;
}

/**
 * Joins the frame loop that all figures of the page share. It draws once at once, later only figures near the viewport
 * that want frames, and asks for none while everything rests.
 */
export function register(stage: Element, tick: Tick): Handle {
  watcher ??= watch();
  const entry: Entry = { stage, tick, vis: false, awake: true };
  entries.push(entry);
  byStage.set(stage, entry);
  watcher.observer.observe(stage);
  tick(0, performance.now());
  return {
    unregister: () => unregister(entry),
    wake: () => {
      if (entries.includes(entry)) wake(entry);
    },
  };
}

type PointerHandlers = {
  move: (point: Point, event: PointerEvent) => void;
  leave: (event: PointerEvent) => void;
  /** Without it a press counts as a move. */
  down?: (point: Point, event: PointerEvent) => void;
};

/** How long a figure holds its pose after a finger or pen has left it, so that it can be seen. */
const TOUCH_HOLD = 1400;

/** Reports the pointer in view-box units; the result stops it. */
export function pointer(stage: HTMLElement, handlers: PointerHandlers): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const at = (event: PointerEvent): Point => {
    const box = stage.getBoundingClientRect();
    return [((event.clientX - box.left) / box.width) * 400, ((event.clientY - box.top) / box.height) * 320];
  };
  const move = (event: PointerEvent) => {
    clearTimeout(timer);
    handlers.move(at(event), event);
  };
  const down = (event: PointerEvent) => {
    clearTimeout(timer);
    // A touch captures the pointer; without its release the figure would never see it leave.
    if (event.pointerType !== "mouse" && stage.hasPointerCapture?.(event.pointerId)) {
      stage.releasePointerCapture(event.pointerId);
    }
    (handlers.down ?? handlers.move)(at(event), event);
  };
  const leave = (event: PointerEvent) => {
    clearTimeout(timer);
    timer = setTimeout(() => handlers.leave(event), event.pointerType === "mouse" ? 0 : TOUCH_HOLD);
  };
  const events = disposer();
  events.add(() => clearTimeout(timer));
  events.on(stage, "pointermove", move);
  events.on(stage, "pointerdown", down);
  events.on(stage, "pointerleave", leave);
  return events.dispose;
}

export type Disposer = {
  add: (undo: () => void) => void;
  on: <Type extends keyof HTMLElementEventMap>(
    target: HTMLElement,
    type: Type,
    listener: (event: HTMLElementEventMap[Type]) => void,
    options?: AddEventListenerOptions,
  ) => void;
  dispose: () => void;
};

/** Collects what has to be undone and undoes it once, the last thing first. */
export function disposer(): Disposer {
  let undos: (() => void)[] = [];
  const add = (undo: () => void) => {
    undos.push(undo);
  };
  return {
    add,
    on: (target, type, listener, options) => {
      target.addEventListener(type, listener, options);
      add(() => target.removeEventListener(type, listener, options));
    },
    dispose: () => {
      const taken = undos;
      undos = [];
      for (const undo of taken.toReversed()) undo();
    },
  };
}
