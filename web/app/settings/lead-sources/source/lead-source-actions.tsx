import { Button } from "@velto/ui/components/button";
import { DotsHorizontal20 } from "@velto/ui/components/icons/20px/dots-horizontal";
import {
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { toastManager } from "@velto/ui/components/toast";
import { useState } from "react";
import { settingsAction } from "@/lib/settings-request";
import type { LeadSource } from "../lead-source-writes";
import { openLeadExport } from "./open-lead-export";
import { openRenameLeadSource } from "./rename-lead-source-form";

interface LeadSourceActionsProps {
  source: LeadSource;
  onUpload: () => void;
}

/** Sends a test lead. Returns the reason if that failed. */
async function ingestTestLead(slug: string): Promise<string | undefined> {
  try {
    const answer = (await settingsAction("ingestTestLead", [slug])) as { error?: string } | null;
    return answer?.error || undefined;
  } catch (error) {
    return error instanceof Error ? error.message : "Try again.";
  }
}

export function LeadSourceActions({ source, onUpload }: LeadSourceActionsProps) {
  const [isSending, setIsSending] = useState(false);
  const sendTestLead = async () => {
    setIsSending(true);
    const error = await ingestTestLead(source.slug);
    toastManager.add(
      error
        ? { type: "error", title: "Couldn't Send Test Lead", description: error }
        : { type: "success", title: "Test Lead Sent" },
    );
    setIsSending(false);
  };
  return (
    <MenuRoot>
      <MenuTrigger render={<Button variant="ghost" size="icon" aria-label="Lead Source Actions" />}>
        <DotsHorizontal20 />
      </MenuTrigger>
      <MenuPortal>
        <MenuPositioner align="end">
          <MenuPopup>
            <MenuItem disabled={isSending} onClick={() => void sendTestLead()}>
              <MenuLabel>{isSending ? "Sending Test Lead…" : "Send Test Lead"}</MenuLabel>
            </MenuItem>
            <MenuItem onClick={onUpload}>
              <MenuLabel>Upload Leads</MenuLabel>
            </MenuItem>
            <MenuItem
              onClick={() =>
                openLeadExport(source, {
                  description: `Export the original payloads delivered by ${source.name}.`,
                })
              }
            >
              <MenuLabel>Export Leads</MenuLabel>
            </MenuItem>
            <MenuItem onClick={() => openRenameLeadSource(source)}>
              <MenuLabel>Rename…</MenuLabel>
            </MenuItem>
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}
