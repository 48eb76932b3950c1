import { Buildings16 } from "@velto/ui/components/icons/16px/buildings";
import { ImagesOne16 } from "@velto/ui/components/icons/16px/images-one";
import { Minus16 } from "@velto/ui/components/icons/16px/minus";
import { ShieldCheck16 } from "@velto/ui/components/icons/16px/shield-check";
import { Table16 } from "@velto/ui/components/icons/16px/table";
import { Heading1, MoveVertical, Signature, TextAlignStart } from "lucide-react";
import type { ComponentType } from "react";
import type { LetterBlockType } from "../document/letter-document";

export interface BlockEntry {
  type: LetterBlockType;
  label: string;
  icon: ComponentType<{ className?: string }>;
}

/** The blocks that a letter can hold, in the order of the library. */
export const blockLibrary: readonly BlockEntry[] = [
  { type: "Letterhead", label: "Letterhead", icon: Buildings16 },
  { type: "SquareLogo", label: "Square Logo", icon: ImagesOne16 },
  { type: "Wordmark", label: "Wordmark", icon: ImagesOne16 },
  { type: "Heading", label: "Heading", icon: Heading1 },
  { type: "Paragraph", label: "Text", icon: TextAlignStart },
  { type: "LoanDetails", label: "Loan Details", icon: Table16 },
  { type: "Signature", label: "Signature", icon: Signature },
  { type: "Disclaimer", label: "Fine Print", icon: ShieldCheck16 },
  { type: "Divider", label: "Divider", icon: Minus16 },
  { type: "Spacer", label: "Spacer", icon: MoveVertical },
];

export function getBlockEntry(type: string): BlockEntry {
  const entry = blockLibrary.find((each) => each.type === type);
  if (!entry) throw new Error(`No block "${type}".`);
  return entry;
}
