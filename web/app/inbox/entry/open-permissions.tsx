import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { Asked } from "../permissions/permissions-form";

const PermissionsForm = dynamic(() =>
  import("../permissions/permissions-form").then((module) => module.PermissionsForm),
);

/** Opens a person's contact permissions, found by number or address, or as a loan's borrower. */
export const openPermissions = (asked: Asked): void =>
  globalDialog.openWithPayload({
    title: "Contact Permissions",
    size: "md",
    content: <PermissionsForm asked={asked} />,
  });
