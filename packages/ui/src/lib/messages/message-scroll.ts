import { prefersStillness } from "../browser/prefers-stillness";
export type ScrollSettings = {
  /** Keeps a transcript that rests at its end there while it grows. */
  autoScroll: boolean;
  /** Where it opens: at an end, or at the last item marked as an anchor. */
  defaultScrollPosition: "start" | "end" | "last-anchor";
  /** How much of the item above an anchor stays in view, in pixels. */
  scrollPreviousItemPeek: number;
  /** How far below the last anchor it was read, in pixels: it opens there again. */
  readTo?: number | undefined;
  /** Hears of that distance whenever the reader moves on. */
  onRead?: ((distance: number) => void) | undefined;
};

export type ScrollState = {
  /** Until the transcript stands where it opens. */
  pending: boolean;
  atStart: boolean;
  atEnd: boolean;
};

/** Fractions of pixels and a nearly finished swipe count as the end. */
const NEAR = 8;
/** A longer way to the end after a new message is glided, so that the eye can follow. */
const GLIDE_FROM = 48;
const GLIDE_TIME = 350;

const ITEM = "[data-slot=message-scroller-item]";

const ease = (share: number) => 1 - (1 - share) ** 3;

/**
 * Moves the viewport of one transcript: opens it, follows its end, and keeps the place of a member who reads further
 * up.
 */
export class MessageScroll {
  #settings: ScrollSettings;
  #keepsPlace = false;
  #state: ScrollState = { pending: true, atStart: true, atEnd: true };
  readonly #listeners = new Set<() => void>();
  #viewport: HTMLElement | null = null;
  #content: HTMLElement | null = null;
  #placed = false;
  #follows = true;
  #lastTop = 0;
  #firstItem: Element | null = null;
  /**
   * Items near the upper edge, or the parts of a long one, and their distances from it. Earlier messages may join the
   * first and make another of it.
   */
  #marks: { item: Element; top: number }[] = [];
  #gliding = 0;
  #cleanUp: (() => void) | undefined;

  constructor(settings: ScrollSettings) {
    this.#settings = settings;
  }

  configure(settings: ScrollSettings): void {
    this.#settings = settings;
  }

  /** Whether items added above leave what is on screen in place. */
  keepPlace(keeps: boolean): void {
    this.#keepsPlace = keeps;
  }

  readonly getState = (): ScrollState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly setViewport = (viewport: HTMLElement | null): void => {
    this.#viewport = viewport;
    this.#start();
  };

  readonly setContent = (content: HTMLElement | null): void => {
    this.#content = content;
    this.#start();
  };

  readonly scrollTo = (direction: "start" | "end"): void => {
    this.#follows = direction === "end";
    this.#glide(direction);
  };

  #start(): void {
    this.#cleanUp?.();
    this.#cleanUp = undefined;
    const [viewport, content] = [this.#viewport, this.#content];
    if (!viewport || !content) return;

    const sizes = new ResizeObserver(() => this.#settle());
    const children = new MutationObserver((changes) => {
      for (const { addedNodes, removedNodes } of changes) {
        for (const node of addedNodes) if (node instanceof Element) sizes.observe(node);
        for (const node of removedNodes) if (node instanceof Element) sizes.unobserve(node);
      }
      this.#changed(changes.some(({ addedNodes }) => [...addedNodes].includes(content.lastElementChild!)));
    });
    for (const element of [viewport, content, ...content.children]) sizes.observe(element);
    children.observe(content, { childList: true });

    const stop = () => this.#stopGliding();
    const scroll = () => this.#scrolled();
    const intents = ["wheel", "touchstart", "pointerdown", "keydown"] as const;
    viewport.addEventListener("scroll", scroll, { passive: true });
    for (const intent of intents) viewport.addEventListener(intent, stop, { passive: true });

    this.#firstItem = this.#first();
    this.#place();
    // Items near the edge get their real height only once they were on the screen.
    let frame = requestAnimationFrame(() => {
      this.#place();
      frame = requestAnimationFrame(() => {
        this.#place();
        this.#report({ pending: false });
      });
    });

    this.#cleanUp = () => {
      cancelAnimationFrame(frame);
      this.#stopGliding();
      sizes.disconnect();
      children.disconnect();
      viewport.removeEventListener("scroll", scroll);
      for (const intent of intents) viewport.removeEventListener(intent, stop);
      this.#placed = false;
    };
  }

  get #end(): number {
    const viewport = this.#viewport!;
    return viewport.scrollHeight - viewport.clientHeight;
  }

  /** The place of the last anchor, seen from the top of the content. */
  #anchorTop(): number | undefined {
    const anchor = [...this.#content!.children].findLast((child) => child.matches("[data-scroll-anchor]"));
    if (!anchor) return;
    const top = anchor.getBoundingClientRect().top - this.#content!.getBoundingClientRect().top;
    return Math.max(0, top - this.#settings.scrollPreviousItemPeek);
  }

  /** Where the viewport has to be scrolled to, to show it. */
  #anchorPlace(): number | undefined {
    const viewport = this.#viewport!;
    const anchor = this.#anchorTop();
    if (anchor === undefined) return;
    const contentTop = this.#content!.getBoundingClientRect().top - viewport.getBoundingClientRect().top;
    return anchor + contentTop + viewport.scrollTop;
  }

  /** Below a short last exchange, so that its question can stand at the top. */
  #makeRoom(): void {
    const top = this.#settings.defaultScrollPosition === "last-anchor" ? this.#anchorTop() : undefined;
    const height = top === undefined ? "" : `max(100%, ${Math.floor(top + this.#viewport!.clientHeight)}px)`;
    const { style } = this.#content!;
    if (style.minHeight !== height) style.minHeight = height;
  }

  #place(): void {
    this.#makeRoom();
    const viewport = this.#viewport!;
    const { defaultScrollPosition } = this.#settings;
    const anchor = defaultScrollPosition === "last-anchor" ? this.#anchorPlace() : undefined;
    if (anchor !== undefined) this.#jump(anchor + (this.#settings.readTo ?? 0));
    else this.#jump(defaultScrollPosition === "start" ? 0 : this.#end);
    this.#follows = this.#end - viewport.scrollTop <= NEAR;
    this.#placed = this.#content!.childElementCount > 0;
    this.#remember();
  }

  /** Before the browser paints: items came or went. */
  #changed(appended: boolean): void {
    const viewport = this.#viewport!;
    const first = this.#first();
    const prepended = first !== this.#firstItem;
    this.#firstItem = first;
    if (!this.#placed) return this.#place();
    this.#makeRoom();
    if (this.#follows && this.#settings.autoScroll) {
      const far = this.#end - viewport.scrollTop > GLIDE_FROM;
      if (appended && !prepended && far && !prefersStillness()) this.#glide("end");
      // Shorter above and longer below, it would look as if the reader had gone up.
      else if (!this.#gliding) this.#jump(this.#end);
    } else if (prepended) return this.#stay();
    this.#remember();
  }

  /** Something grew, shrank or wrapped anew. */
  #settle(): void {
    if (!this.#placed || this.#state.pending) return this.#place();
    this.#makeRoom();
    if (this.#follows && this.#settings.autoScroll && !this.#gliding) this.#jump(this.#end);
    else if (!this.#gliding && this.#keepsPlace) return this.#stay();
    this.#remember();
  }

  /**
   * The browser keeps the place by itself, but not at the very top. The same mark counts until the reader scrolls: earlier
   * messages get their real heights only once they come near the screen.
   */
  #stay(): void {
    const marks = this.#marks.filter(({ item }) => item.isConnected);
    const [mark] = marks;
    if (!mark || !this.#keepsPlace) return this.#remember();
    const moved = this.#topOf(mark.item) - mark.top;
    if (moved) this.#jump(this.#viewport!.scrollTop + moved);
    this.#marks = marks.map(({ item }) => ({ item, top: this.#topOf(item) }));
    this.#reportPlace();
  }

  #scrolled(): void {
    const top = this.#viewport!.scrollTop;
    const left = this.#end - top;
    if (top === this.#lastTop) return this.#reportPlace();
    if (!this.#gliding) {
      // Growing content never moves the view up: that is the reader.
      if (top < this.#lastTop) this.#follows = left <= 1;
      else if (left <= NEAR) this.#follows = true;
    }
    this.#lastTop = top;
    this.#remember();
    const anchor = this.#settings.onRead && !this.#state.pending ? this.#anchorPlace() : undefined;
    if (anchor !== undefined) this.#settings.onRead?.(top - anchor);
  }

  /** What asks for earlier messages stands above them, and may stay or go when they come. */
  #first(): Element | null {
    return this.#content!.querySelector(`:scope > ${ITEM}`);
  }

  #topOf(item: Element): number {
    return item.getBoundingClientRect().top - this.#viewport!.getBoundingClientRect().top;
  }

  /** The first three within it that reach below the upper edge. */
  #fromEdge({ children }: Element): Element[] {
    const edge = this.#viewport!.getBoundingClientRect().top;
    let [low, high] = [0, children.length - 1];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (children[middle]!.getBoundingClientRect().bottom > edge) high = middle;
      else low = middle + 1;
    }
    return [...children].slice(low, low + 3);
  }

  #remember(): void {
    const viewport = this.#viewport!;
    const [first, ...next] = this.#fromEdge(this.#content!).filter((item) => item.matches(ITEM));
    const parts = first && first.childElementCount > 1 ? this.#fromEdge(first) : [];
    const shown = [...(parts.length > 0 ? parts : first ? [first] : []), ...next]
      .map((item) => ({ item, top: this.#topOf(item) }))
      .filter(({ top }) => top < viewport.clientHeight);
    // One that begins above the edge may still grow there.
    this.#marks = shown.toSorted((a, b) => Number(a.top < 0) - Number(b.top < 0));
    this.#reportPlace();
  }

  #reportPlace(): void {
    const { scrollTop } = this.#viewport!;
    this.#report({ atStart: scrollTop <= NEAR, atEnd: this.#end - scrollTop <= NEAR });
  }

  #report(changes: Partial<ScrollState>): void {
    const next = { ...this.#state, ...changes };
    if (Object.entries(next).every(([name, value]) => this.#state[name as keyof ScrollState] === value)) return;
    this.#state = next;
    for (const listener of this.#listeners) listener();
  }

  #jump(top: number): void {
    const viewport = this.#viewport!;
    viewport.scrollTop = top;
    this.#lastTop = viewport.scrollTop;
  }

  /** The end moves on while text streams in, so each frame aims anew. */
  #glide(direction: "start" | "end"): void {
    const viewport = this.#viewport;
    if (!viewport) return;
    this.#stopGliding();
    const target = () => (direction === "end" ? this.#end : 0);
    if (prefersStillness()) {
      this.#jump(target());
      return this.#remember();
    }
    // From far away only the last bit is shown: the way there would draw the whole transcript.
    const reach = viewport.clientHeight * 2;
    const from = Math.min(Math.max(viewport.scrollTop, target() - reach), target() + reach);
    const started = performance.now();
    viewport.dataset.autoscrolling = "";
    const step = (now: number) => {
      const share = Math.min(Math.max((now - started) / GLIDE_TIME, 0), 1);
      this.#jump(from + (target() - from) * ease(share));
      if (share < 1) this.#gliding = requestAnimationFrame(step);
      else this.#stopGliding();
    };
    this.#gliding = requestAnimationFrame(step);
  }

  #stopGliding(): void {
    if (!this.#gliding) return;
    cancelAnimationFrame(this.#gliding);
    this.#gliding = 0;
    const viewport = this.#viewport;
    if (!viewport) return;
    delete viewport.dataset.autoscrolling;
    this.#follows = this.#end - viewport.scrollTop <= NEAR;
    this.#remember();
  }
}
