import { Button } from "@velto/ui/components/button";
import { CentralDotsHorizontal16 } from "@velto/ui/components/icons/16px/dots-horizontal";
import { FloppyDisk16 } from "@velto/ui/components/icons/16px/floppy-disk";
import { Trash } from "@velto/ui/components/icons/16px/trash";
import {
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "@velto/ui/components/menu";

export function TemplateActions({ onDelete }: { onDelete: () => void }) {
  return (
    <MenuRoot>
      <MenuTrigger aria-label="Template actions" render={<Button variant="outline" size="icon" />}>
        <CentralDotsHorizontal16 />
      </MenuTrigger>
      <MenuPortal>
        <MenuPositioner align="end">
          <MenuPopup className="min-w-48">
            <MenuItem disabled title="Image export is not available yet.">
              <FloppyDisk16 />
              <MenuLabel>Save Image</MenuLabel>
            </MenuItem>
            <MenuSeparator />
            <MenuItem danger onClick={onDelete}>
              <Trash />
              <MenuLabel>Delete Template</MenuLabel>
            </MenuItem>
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}
