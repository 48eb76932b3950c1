import { Button } from "@velto/ui/components/button";
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { Pencil } from "@velto/ui/components/icons/16px/pencil";
import { Star16 } from "@velto/ui/components/icons/16px/star";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import { Kbd, KbdGroup } from "@velto/ui/components/kbd";
import {
  MenuCheckboxItem,
  MenuCheckboxItemIndicator,
  MenuGroup,
  MenuGroupLabel,
  MenuHeader,
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuSeparator,
  MenuShortcut,
  MenuSubmenuRoot,
  MenuSubmenuTrigger,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { Popover, PopoverContent, PopoverTrigger } from "@velto/ui/components/plain-popover";
import type { GallerySection } from "../section";

const SUBMENUS = {
  "Move to Stage": ["Lead", "Application", "Processing", "Underwriting", "Clear to Close"],
  Assign: ["Dana Whitfield", "Marta Okafor"],
  "Add to Sequence": [
    "Purchase follow-up after the first call",
    "Rate watch",
    "Annual review",
    "Refinance check",
    "Birthday",
    "Closing anniversary",
    "Lost lead, second try",
  ],
};

function LoanMenu() {
  return (
    <MenuRoot>
      <MenuTrigger render={<Button variant="outline" />}>Loan Actions</MenuTrigger>
      <MenuPortal>
        <MenuPositioner align="start">
          <MenuPopup>
            <MenuHeader className="text-muted-foreground">NL-214 · Dana Whitfield</MenuHeader>
            <MenuItem>
              <Pencil />
              <MenuLabel>Rename…</MenuLabel>
              <MenuShortcut keys="R" />
            </MenuItem>
            <MenuItem disabled>
              <Star16 />
              <MenuLabel>Add to Favorites</MenuLabel>
              <MenuShortcut keys={["Shift", "F"]} />
            </MenuItem>
            <MenuSeparator />
            {Object.entries(SUBMENUS).map(([name, entries]) => (
              <MenuSubmenuRoot key={name}>
                <MenuSubmenuTrigger>
                  <MenuLabel>{name}</MenuLabel>
                </MenuSubmenuTrigger>
                <MenuPortal>
                  <MenuPositioner alignOffset={-4}>
                    <MenuPopup>
                      {entries.map((entry) => (
                        <MenuItem key={entry}>
                          <MenuLabel>{entry}</MenuLabel>
                        </MenuItem>
                      ))}
                    </MenuPopup>
                  </MenuPositioner>
                </MenuPortal>
              </MenuSubmenuRoot>
            ))}
            <MenuSeparator />
            <MenuGroup>
              <MenuGroupLabel>Show</MenuGroupLabel>
              <MenuCheckboxItem defaultChecked>
                <MenuCheckboxItemIndicator>
                  <Checkmark className="size-4" />
                </MenuCheckboxItemIndicator>
                <MenuLabel>Closed Loans</MenuLabel>
              </MenuCheckboxItem>
            </MenuGroup>
            <MenuSeparator />
            <MenuItem danger>
              <Trash />
              <MenuLabel>Delete Loan</MenuLabel>
            </MenuItem>
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}

function Menus() {
  return (
    <div className="flex items-center gap-4">
      <LoanMenu />
      <Popover>
        <PopoverTrigger render={<Button variant="outline" />}>Popover</PopoverTrigger>
        <PopoverContent>
          <p>Search in this document.</p>
          <Button size="sm">Find</Button>
        </PopoverContent>
      </Popover>
      <Kbd>F</Kbd>
      <KbdGroup>
        <Kbd>⌘</Kbd>
        <Kbd>K</Kbd>
      </KbdGroup>
    </div>
  );
}

export const section: GallerySection = { title: "Menus and Popovers", group: "Overlays", Component: Menus };
