import { Alert, AlertActions, AlertClose, AlertDescription, AlertTitle } from "@velto/ui/components/alert";
import { Button } from "@velto/ui/components/button";
import { CentralDotsHorizontal16 } from "@velto/ui/components/icons/16px/dots-horizontal";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import {
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { type ReactNode, useState } from "react";

interface DeleteMenuProps {
  /** The record's kind, such as "View". */
  noun: string;
  /** What the deletion means for others. */
  children: ReactNode;
  onDelete: () => void;
  /** "end" if the menu is at the end of a row. */
  align?: "start" | "end";
}

/** A menu beside a page's title. Deletions are confirmed, since they are seldom meant. */
export function DeleteMenu({ noun, children, onDelete, align = "start" }: DeleteMenuProps) {
  const [isAsking, setIsAsking] = useState(false);
  return (
    <>
      <MenuRoot>
        <MenuTrigger render={<Button variant="ghost" size="icon-sm" aria-label={`${noun} actions`} />}>
          <CentralDotsHorizontal16 />
        </MenuTrigger>
        <MenuPortal>
          <MenuPositioner align={align}>
            <MenuPopup>
              <MenuItem danger onClick={() => setIsAsking(true)}>
                <Trash />
                <MenuLabel>{`Delete ${noun}…`}</MenuLabel>
              </MenuItem>
            </MenuPopup>
          </MenuPositioner>
        </MenuPortal>
      </MenuRoot>
      <Alert size="sm" open={isAsking} onOpenChange={setIsAsking}>
        <AlertTitle>{`Delete ${noun}?`}</AlertTitle>
        <AlertDescription>{children}</AlertDescription>
        <AlertActions>
          <Button
            variant="destructive"
            onClick={() => {
              setIsAsking(false);
              onDelete();
            }}
          >
            {`Delete ${noun}`}
          </Button>
          <AlertClose render={<Button variant="ghost" />}>Cancel</AlertClose>
        </AlertActions>
      </Alert>
    </>
  );
}
