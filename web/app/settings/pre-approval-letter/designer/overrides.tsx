import type { Overrides } from "@puckeditor/core";
import { GripVertical } from "lucide-react";
import { LetterFrame } from "./letter-frame";

/** The page builder in the program's own look. */
export const overrides: Partial<Overrides> = {
  actionBar: ({ label }) => (
    <div className="bg-app-blue flex h-5 items-center gap-0.5 rounded-md pe-1.5 ps-0.5 font-sans text-[11px] leading-none text-white">
      <GripVertical className="size-3" />
      {label}
    </div>
  ),
  componentOverlay: ({ isSelected }) => <>{isSelected && <div className="letter-selection" />}</>,
  fields: ({ children }) => (
    <div className="flex flex-col gap-5 [&>:not(:has([data-slot=field]))]:hidden">{children}</div>
  ),
  // Texts are edited on the sheet, so the inspector has no field for them.
  fieldTypes: { richtext: () => <></> },
  iframe: LetterFrame,
};
