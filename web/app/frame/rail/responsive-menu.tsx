import {
  Drawer,
  DrawerMenu,
  DrawerMenuGroup,
  DrawerMenuGroupLabel,
  DrawerMenuItem,
  DrawerMenuTrigger,
  DrawerPanel,
  DrawerPopup,
  DrawerTrigger,
} from "@velto/ui/components/drawer";
import {
  MenuGroup,
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuSeparator,
  MenuSubmenuRoot,
  MenuSubmenuTrigger,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { useSteadyLook } from "@velto/ui/hooks/use-steady-look";
import { Check } from "lucide-react";
import { type ComponentProps, Fragment, type ReactElement, type ReactNode, useState } from "react";

export type MenuNode =
  | { type: "group"; children: MenuNode[] }
  | { type: "submenu"; label: string; icon?: ReactElement; subItems: MenuNode[] }
  | {
      type: "item";
      label: string;
      icon?: ReactElement;
      /** Of several entries to choose from, the one in force. */
      isChosen?: boolean;
      /** At its end. */
      note?: string | undefined;
      onClick?: () => void;
    };

type ResponsiveMenuProps = Pick<ComponentProps<typeof MenuPositioner>, "side" | "align"> & {
  items: readonly MenuNode[];
  /** The element that becomes the trigger. */
  render: ReactElement;
  "aria-label"?: string;
  children?: ReactNode;
};

/** A menu of nested entries beside its trigger; in a narrow window a drawer. */
export function ResponsiveMenu({ items, side, align, ...trigger }: ResponsiveMenuProps) {
  const [drawerOpen, setDrawerOpen] = useState(false);
  const [isNarrow, root] = useSteadyLook("max-md", { onOpenChange: setDrawerOpen });
  if (isNarrow)
    return (
      <Drawer open={drawerOpen} {...root}>
        <DrawerTrigger {...trigger} />
        <NodesDrawer nodes={items} close={() => setDrawerOpen(false)} />
      </Drawer>
    );
  return (
    <MenuRoot {...root}>
      <MenuTrigger {...trigger} />
      <MenuPortal>
        <MenuPositioner side={side} align={align}>
          <MenuPopup className="min-w-(--anchor-width)">
            <MenuNodes nodes={items} />
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}

const keyOf = (node: MenuNode, index: number) => (node.type === "group" ? index : node.label);

function MenuNodes({ nodes }: { nodes: readonly MenuNode[] }) {
  return nodes.map((node, index) => (
    <Fragment key={keyOf(node, index)}>
      {index > 0 && node.type === "group" && <MenuSeparator />}
      <ResponsiveMenuMenuItem item={node} />
    </Fragment>
  ));
}

function ResponsiveMenuMenuItem({ item }: { item: MenuNode }) {
  switch (item.type) {
    case "group":
      return (
        <MenuGroup>
          <MenuNodes nodes={item.children} />
        </MenuGroup>
      );
    case "submenu":
      return (
        <MenuSubmenuRoot>
          <MenuSubmenuTrigger>
            {item.icon}
            <MenuLabel>{item.label}</MenuLabel>
          </MenuSubmenuTrigger>
          <MenuPortal>
            <MenuPositioner side="right" alignOffset={-4}>
              <MenuPopup>
                <MenuNodes nodes={item.subItems} />
              </MenuPopup>
            </MenuPositioner>
          </MenuPortal>
        </MenuSubmenuRoot>
      );
    case "item":
      return (
        <MenuItem onClick={item.onClick} aria-current={item.isChosen || undefined}>
          {item.icon}
          <MenuLabel>{item.label}</MenuLabel>
          {item.isChosen && <Check aria-hidden className="col-start-5 row-start-1 ms-3 size-4 justify-self-end" />}
          {item.note && <span className="col-start-5 row-start-1 ms-3 text-xs text-muted-foreground">{item.note}</span>}
        </MenuItem>
      );
  }
}

interface NodesDrawerProps {
  nodes: readonly MenuNode[];
  label?: string;
  /** Closes the whole menu, not only the innermost drawer. */
  close: () => void;
}

function NodesDrawer({ nodes, label, close }: NodesDrawerProps) {
  return (
    <DrawerPopup showBar>
      <DrawerPanel>
        <DrawerMenu>
          {label && <DrawerMenuGroupLabel>{label}</DrawerMenuGroupLabel>}
          {nodes.map((node, index) => (
            <ResponsiveMenuDrawerItem key={keyOf(node, index)} item={node} close={close} />
          ))}
        </DrawerMenu>
      </DrawerPanel>
    </DrawerPopup>
  );
}

function ResponsiveMenuDrawerItem({ item, close }: { item: MenuNode; close: () => void }) {
  switch (item.type) {
    case "group":
      return (
        <DrawerMenuGroup>
          {item.children.map((node, index) => (
            <ResponsiveMenuDrawerItem key={keyOf(node, index)} item={node} close={close} />
          ))}
        </DrawerMenuGroup>
      );
    case "submenu":
      return (
        <Drawer>
          <DrawerMenuTrigger>
            {item.icon}
            {item.label}
          </DrawerMenuTrigger>
          <NodesDrawer nodes={item.subItems} label={item.label} close={close} />
        </Drawer>
      );
    case "item":
      return (
        <DrawerMenuItem
          aria-current={item.isChosen || undefined}
          onClick={() => {
            close();
            item.onClick?.();
          }}
        >
          {item.icon}
          {item.label}
          {item.isChosen && <Check aria-hidden className="ms-auto size-4" />}
          {item.note && <span className="ms-auto text-xs text-muted-foreground">{item.note}</span>}
        </DrawerMenuItem>
      );
  }
}
