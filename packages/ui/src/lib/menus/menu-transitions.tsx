import { Menu as MenuPrimitive } from "@base-ui/react/menu";
import { createContext, type Ref, use, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react";
import { getMenuPopupSnapshot, type MenuPopupSnapshot } from "./get-menu-popup-snapshot";
import { keepFromDoubleClick } from "../pointer/double-click";
import type { Holder, SubmenuHandoff } from "./submenu-morph";

/** What a menu and its submenus know of each other, so that one card can turn into the next. */
export type MenuTransitionState = {
  /** This menu's own card. */
  popup: Holder<HTMLElement>;
  /** The card of the submenu that is open now. */
  activeSubmenu: Holder<HTMLElement>;
  /** How the submenu looked that closed last. */
  previousSubmenu: Holder<MenuPopupSnapshot>;
  handoff: Holder<SubmenuHandoff>;
  /** The look that this card starts from. */
  from: MenuPopupSnapshot | null;
  /** Replaced by a sibling: goes without a transition. */
  instant: boolean;
  open: boolean;
  parent: MenuTransitionState | null;
  submenu: boolean;
};

export const MenuTransitionContext = createContext<MenuTransitionState | null>(null);

/** Older looks are no longer what the user has just seen. */
const FRESH = 200;

type RootProps = Pick<MenuPrimitive.Root.Props, "open" | "defaultOpen" | "onOpenChange" | "onOpenChangeComplete">;

/** The sibling's look to start from, if the user comes straight from one. */
function takeSiblingLook(parent: MenuTransitionState, own: HTMLElement | null): MenuPopupSnapshot | null {
  const previous = parent.previousSubmenu.current;
  parent.previousSubmenu.current = null;
  const handedOn = parent.handoff.current?.snapshot;
  if (handedOn) {
    handedOn.capturedAt = performance.now();
    return handedOn;
  }
  const active = parent.activeSubmenu.current;
  const candidate = active && active !== own ? getMenuPopupSnapshot(active) : previous;
  const fits = candidate && candidate.popup !== own && performance.now() - candidate.capturedAt < FRESH;
  return fits ? candidate : null;
}

/** Leaves the own look behind for a sibling that opens next. */
function leaveLook(parent: MenuTransitionState, own: HTMLElement) {
  const { current: handoff } = parent.handoff;
  if (handoff?.owner === own) {
    // What the user sees is the frozen copy, not this card.
    handoff.snapshot.capturedAt = performance.now();
    parent.previousSubmenu.current = handoff.snapshot;
  } else if (!own.hasAttribute("data-submenu-replaced")) {
    parent.previousSubmenu.current = getMenuPopupSnapshot(own);
  }
  if (parent.activeSubmenu.current === own) parent.activeSubmenu.current = null;
}

/** State and events of one menu or submenu root. */
export function useMenuTransitions(props: RootProps, submenu = false) {
  const parent = use(MenuTransitionContext);
  const popup = useRef<HTMLElement>(null);
  const activeSubmenu = useRef<HTMLElement>(null);
  const previousSubmenu = useRef<MenuPopupSnapshot>(null);
  const handoff = useRef<SubmenuHandoff>(null);
  const [from, setFrom] = useState<MenuPopupSnapshot | null>(null);
  const [instant, setInstant] = useState(false);
  const [ownOpen, setOwnOpen] = useState(props.defaultOpen ?? false);
  const open = props.open ?? ownOpen;

  const contextValue = useMemo<MenuTransitionState>(
    () => ({
      popup,
      activeSubmenu,
      previousSubmenu,
      handoff,
      from,
      instant,
      open,
      parent: submenu ? parent : null,
      submenu,
    }),
    [from, instant, open, parent, submenu],
  );

  const onOpenChange: NonNullable<RootProps["onOpenChange"]> = (nextOpen, details) => {
    keepFromDoubleClick(props.onOpenChange)(nextOpen, details);
    const own = popup.current;
    if (details.isCanceled || (nextOpen && own?.hasAttribute("data-open"))) return;
    setOwnOpen(nextOpen);
    if (nextOpen) {
      own?.removeAttribute("data-submenu-replaced");
      activeSubmenu.current = null;
      previousSubmenu.current = null;
      setInstant(false);
      if (submenu && parent) {
        setFrom(takeSiblingLook(parent, own));
      }
    } else if (submenu && parent && own) {
      leaveLook(parent, own);
      setInstant(details.reason === "sibling-open");
    }
  };

  const onOpenChangeComplete = (nextOpen: boolean) => {
    if (!nextOpen) {
      activeSubmenu.current = null;
      previousSubmenu.current = null;
    }
    props.onOpenChangeComplete?.(nextOpen);
  };

  return { contextValue, onOpenChange, onOpenChangeComplete };
}

function setRef<T>(ref: Ref<T> | undefined, value: T | null): (() => void) | void {
  if (typeof ref === "function") return ref(value);
  if (ref) ref.current = value;
}

function markActive(state: MenuTransitionState | null) {
  if (state?.open && state.popup.current && state.parent) state.parent.activeSubmenu.current = state.popup.current;
}

type Slots = { popup?: Holder<HTMLElement>; active?: Holder<HTMLElement> };

function attach({ popup, active }: Slots, element: HTMLElement) {
  if (popup) popup.current = element;
  if (active && element.hasAttribute("data-open")) active.current = element;
}

function detach({ popup, active }: Slots, element: HTMLElement) {
  if (popup?.current === element) popup.current = null;
  if (active?.current === element) active.current = null;
}

/** Reference for the card: tells this menu and its parent which element it is. */
export function useMenuPopupRef(ref: Ref<HTMLDivElement> | undefined) {
  const state = use(MenuTransitionContext);
  const popup = state?.popup;
  const active = state?.parent?.activeSubmenu;
  useLayoutEffect(() => markActive(state), [state]);

  return useCallback(
    (element: HTMLDivElement) => {
      attach({ popup, active }, element);
      const cleanUp = setRef(ref, element);
      return () => {
        detach({ popup, active }, element);
        if (cleanUp) cleanUp();
        else setRef(ref, null);
      };
    },
    [popup, active, ref],
  );
}

export function MenuSubmenuRootWithTransitions(props: MenuPrimitive.SubmenuRoot.Props) {
  const { contextValue, ...events } = useMenuTransitions(props as RootProps, true);
  return (
    <MenuTransitionContext value={contextValue}>
      <MenuPrimitive.SubmenuRoot {...props} {...events} />
    </MenuTransitionContext>
  );
}
