import { useCloseDialog } from "@/app/frame/dialogs/global-dialog";
import { Link } from "@/lib/navigation/link";
import { useRights } from "@/lib/rights/use-rights";

/** Each loan comes from a lead source, and a new company has none. */
export function MissingLeadSource({ children }: { children: string }) {
  const { mayManageLeadSources } = useRights();
  const closeDialog = useCloseDialog();
  return (
    <p className="text-muted-foreground">
      {children}{" "}
      {mayManageLeadSources && (
        <Link
          href="/settings/lead-sources"
          className="text-foreground underline underline-offset-2"
          onClick={() => closeDialog()}
        >
          Lead Sources
        </Link>
      )}
    </p>
  );
}
