import { globalDialog } from "@/app/frame/dialogs/global-dialog";
import { dynamic } from "@/lib/navigation/dynamic";
import type { Asked } from "../permissions/permissions-form";

const PermissionsForm = dynamic(() =>
  import("../permissions/permissions-form").then((module) => module.PermissionsForm),
);

/** What somebody wants to get from us, by their number or address, or as the borrower of a loan. */
export const openPermissions = (asked: Asked): void =>
  globalDialog.openWithPayload({
    title: "Contact Permissions",
    size: "md",
    content: <PermissionsForm asked={asked} />,
  });
