import { Menu as MenuPrimitive } from "@base-ui/react/menu";
import { type Ref, use, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { cn } from "../lib/parts/cn";
import { MenuTransitionContext } from "../lib/menus/menu-transitions";
import { morphSubmenu } from "../lib/menus/submenu-morph";

export type MenuViewportProps = MenuPrimitive.Viewport.Props & { ref?: Ref<HTMLDivElement> };

/** The scrolling box of a submenu card; it lets the card take over a sibling's place. */
export function MenuViewport({ className, ref, ...props }: MenuViewportProps) {
  const box = useRef<HTMLDivElement>(null);
  const state = use(MenuTransitionContext);
  const from = state?.from ?? null;
  const open = state?.open ?? true;
  const handoff = state?.parent?.handoff ?? null;

  useImperativeHandle<HTMLDivElement | null, HTMLDivElement | null>(ref, () => box.current, []);
  useLayoutEffect(
    () => (box.current && from && open ? morphSubmenu(box.current, from, handoff) : undefined),
    [from, open, handoff],
  );

  return (
    <MenuPrimitive.Viewport
      ref={box}
      data-menu-viewport=""
      className={(viewport) =>
        cn("menu-viewport col-span-full", typeof className === "function" ? className(viewport) : className)
      }
      {...props}
    />
  );
}
