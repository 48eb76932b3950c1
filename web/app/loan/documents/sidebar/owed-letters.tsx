import { api } from "@velto/backend/convex/_generated/api";
import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import { SidebarGroupLabel, SidebarMenu, SidebarMenuAction, SidebarMenuItem } from "@velto/ui/components/sidebar";
import { useFastQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import { offerUndo } from "./offer-undo";

/** What borrowers were asked to explain and haven't yet. A document that is linked to one ends it. */
export function OwedLetters() {
  const letters = useFastQuery(api.explanationRequests.listOwed);
  const settle = useSave(api.explanationRequests.settle, { title: "Couldn't End the Request" });
  const end = async (id: string, prompt: string) => {
    if ((await settle({ id })) === undefined) return;
    const takeBack = () => void settle({ id, isTakenBack: true });
    offerUndo({ id: `letter ${id}`, title: "Letter No Longer Awaited", description: prompt, takeBack });
  };
  if (letters.length === 0) return null;
  return (
    <section aria-label="Awaited letters of explanation">
      <SidebarGroupLabel>Awaited Letters of Explanation</SidebarGroupLabel>
      <SidebarMenu>
        {letters.map(({ _id, borrower, prompt }) => (
          <SidebarMenuItem key={_id}>
            <p className="px-2 py-1 pe-8 text-sm">
              <span className="block truncate">{prompt}</span>
              <span className="block truncate text-xs text-muted-foreground">{borrower}</span>
            </p>
            <SidebarMenuAction
              aria-label={`No longer wait for "${prompt}"`}
              title="No longer wait for it"
              onClick={() => void end(_id, prompt)}
            >
              <Checkmark />
            </SidebarMenuAction>
          </SidebarMenuItem>
        ))}
      </SidebarMenu>
    </section>
  );
}
