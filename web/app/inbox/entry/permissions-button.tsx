import { Button } from "@velto/ui/components/button";
import type { Asked } from "../permissions/permissions-form";
import { openPermissions } from "./open-permissions";

/** Whether a sentence of the backend says why somebody can't be written to by their own wish. */
export const hasOptedOut = (reason: string | null | undefined): boolean => reason?.includes("opted out") ?? false;

/** Beside each sentence that says that somebody has opted out. */
export const PermissionsButton = ({ asked }: { asked: Asked }) => (
  <Button variant="outline" size="xs" onClick={() => openPermissions(asked)}>
    Permissions…
  </Button>
);
