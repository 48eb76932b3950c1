import { Button } from "@velto/ui/components/button";
import type { Asked } from "../permissions/permissions-form";
import { openPermissions } from "./open-permissions";

/** Whether the backend's sentence says that a person has opted out. */
export const hasOptedOut = (reason: string | null | undefined): boolean => reason?.includes("opted out") ?? false;

/** Shown beside each sentence that says that a person has opted out. */
export const PermissionsButton = ({ asked }: { asked: Asked }) => (
  <Button variant="outline" size="xs" onClick={() => openPermissions(asked)}>
    Permissions…
  </Button>
);
