import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import {
  Combobox,
  ComboboxChip,
  ComboboxChips,
  ComboboxChipsInput,
  ComboboxEmpty,
  ComboboxItem,
  ComboboxList,
  ComboboxPopup,
} from "@velto/ui/components/combobox";
import { toastManager } from "@velto/ui/components/toast";
import { useIsMounted } from "@velto/ui/hooks/use-is-mounted";
import { arrangeTyped } from "@velto/ui/lib/input/arrange-typed";
import { parseAnyPhone } from "@velto/utils/phone";
import { useMutation } from "convex/react";
import { useEffect, useId, useRef, useState } from "react";
import { MOST_SHOWN } from "@/components/inputs/option-picker";
import { optimistic } from "@/lib/data/optimistic";
import { useFastQuery } from "@/lib/data/queries";
import { failureSentence } from "@/lib/data/readable-error";
import type { CallInfo, Participant } from "./call-details";
import { useMemberNames } from "@/lib/names/use-member-names";
import { findInvitees, type Invitee, MOST_INVITED, ringing } from "./invitees";
import { formatSearch, isNumberText } from "./search-text";
import { noteInvitation } from "./use-hang-up";

const FAILED = "Could not invite participants. Try again.";

interface AddCallParticipantsProps {
  call: CallInfo["voiceCall"];
  participants: readonly Participant[];
  open: boolean;
  onOpenChange: (open: boolean) => void;
  onSubmitted: () => void;
}

/** Adds colleagues and other people to a call. When it is closed, it keeps what the member has chosen. */
export function AddCallParticipants({ call, participants, open, onOpenChange, onSubmitted }: AddCallParticipantsProps) {
  const members = useFastQuery(api.organizationMemberships.list, {});
  const nameOf = useMemberNames();
  const [selected, setSelected] = useState<Invitee[]>([]);
  const [search, setSearch] = useState("");
  const [error, setError] = useState("");
  const invite = useInvite(call);
  const isShown = useIsMounted();
  const labelId = useId();
  const form = useRef<HTMLFormElement>(null);
  // Keeps the buttons in sight when the panel grows.
  useEffect(() => {
    form.current?.scrollIntoView({ block: "nearest" });
  }, [open, selected, error]);

  const found = findInvitees(search, call, participants, members, nameOf);
  // A number counts as soon as it is complete, before it is a chip.
  const typed = parseAnyPhone(search) ? found.slice(0, 1) : [];
  const chosen = [...selected, ...typed.filter(({ id }) => !selected.some((each) => each.id === id))];

  const submit = async () => {
    const sent = chosen;
    setError("");
    setSelected([]);
    setSearch("");
    onOpenChange(false);
    onSubmitted();
    try {
      await noteInvitation(invite(sent));
    } catch (failure) {
      const reason = failureSentence(failure, FAILED);
      if (!isShown.current) {
        toastManager.add({ type: "error", title: "Unable to add participants", description: reason });
        return;
      }
      setError(reason);
      setSelected((now) => [...sent, ...now.filter(({ id }) => !sent.some((each) => each.id === id))]);
      onOpenChange(true);
    }
  };

  if (!open) return null;
  const isTooMany = chosen.length > MOST_INVITED;
  const problem = isTooMany ? `Add up to ${MOST_INVITED} participants at a time.` : error;
  return (
    <form
      ref={form}
      className="flex flex-col gap-3"
      onSubmit={(event) => {
        event.preventDefault();
        if (chosen.length > 0 && !isTooMany) void submit();
      }}
    >
      <div role="group" aria-labelledby={labelId} className="flex flex-col gap-2">
        <span id={labelId} className="text-sm/4 font-medium">
          Add Participants
        </span>
        <Combobox
          multiple
          items={found}
          filter={null}
          limit={MOST_SHOWN}
          value={selected}
          isItemEqualToValue={(one, other) => one.id === other.id}
          inputValue={search}
          onInputValueChange={(text, details) => {
            // Leaving the field clears it. A number stays there: as a chip it could move the button away from the pointer.
            if (details.reason === "input-clear" && typed.length > 0) details.cancel();
            else setSearch(text);
          }}
          onValueChange={(next: Invitee[]) => {
            setSelected(next);
            setSearch("");
          }}
        >
          <ComboboxChips className="max-h-36 w-full overflow-y-auto [scrollbar-width:none]">
            {selected.map(({ id, label }) => (
              <ComboboxChip key={id}>{label}</ComboboxChip>
            ))}
            <ComboboxChipsInput
              // A member who opens it can type at once. After a refusal it opens by itself and doesn't take the focus.
              autoFocus={!error}
              placeholder="Name or phone number"
              aria-label="Find members or enter a phone number"
              onChange={({ currentTarget, nativeEvent }) =>
                arrangeTyped(currentTarget, search, nativeEvent, formatSearch)
              }
            />
          </ComboboxChips>
          <ComboboxPopup className="dark">
            <ComboboxEmpty>{explainEmpty(search)}</ComboboxEmpty>
            <ComboboxList>
              {(invitee: Invitee) => (
                <ComboboxItem key={invitee.id} value={invitee}>
                  {invitee.label}
                </ComboboxItem>
              )}
            </ComboboxList>
          </ComboboxPopup>
        </Combobox>
      </div>
      {problem && (
        <p role="alert" className="text-xs text-destructive-foreground">
          {problem}
        </p>
      )}
      <div className="flex justify-end gap-2">
        <Button variant="ghost" size="sm" onClick={() => onOpenChange(false)}>
          Cancel
        </Button>
        <Button type="submit" size="sm" disabled={chosen.length === 0 || isTooMany}>
          Add to Call
        </Button>
      </div>
    </form>
  );
}

function explainEmpty(search: string): string {
  if (parseAnyPhone(search)) return "This number is already in the call";
  return isNumberText(search) ? "Enter a complete phone number" : "No members found";
}

/** The new rows show as ringing at once; the stored ones then replace them. */
function useInvite(call: CallInfo["voiceCall"]) {
  const invite = useMutation(api.voiceCallParticipants.invite);
  return (invitees: readonly Invitee[]) => {
    const asked = invitees.map((each) => ({ ...each, requestId: crypto.randomUUID() }));
    const rows = ringing(call, asked);
    const show = optimistic((store) => {
      const known = store.getQuery(api.voiceCallParticipants.list, { id: call._id });
      if (known) store.setQuery(api.voiceCallParticipants.list, { id: call._id }, [...rows, ...known]);
    });
    return invite.withOptimisticUpdate(show)({
      voiceCallId: call._id,
      participants: asked.map(({ requestId, target }) => ({ requestId, target })),
    });
  };
}
