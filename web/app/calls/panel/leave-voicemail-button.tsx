import { api } from "@velto/backend/convex/_generated/api";
import { Button } from "@velto/ui/components/button";
import { VoiceThree16 } from "@velto/ui/components/icons/16px/voice-three";
import { useState } from "react";
import { useQuery } from "@/lib/data/queries";
import { useSave } from "@/lib/data/use-save";
import type { CallInfo } from "./call-details";

/** Plays the member's recording to the answering machine, while the member leaves the call at once. */
export function LeaveVoicemailButton({ call }: { call: CallInfo["voiceCall"] }) {
  const [isAsking, setIsAsking] = useState(false);
  const drop = useSave(api.voiceCalls.dropVoicemail, {
    title: "Unable to leave voicemail",
    advice: "Please try again.",
  });
  const leave = async () => {
    setIsAsking(true);
    await drop({ id: call._id });
    setIsAsking(false);
  };
  const left = useQuery(api.voice.listOutboundVoicemails, {})?.find((recording) => recording.isLeft);
  const isLeaving = call.voicemailDropRequested === true;
  return (
    <Button
      variant="outline"
      size="sm"
      aria-description={left?.name}
      loading={isAsking}
      disabled={isLeaving}
      onClick={() => void leave()}
    >
      <VoiceThree16 />
      {isLeaving ? "Leaving Voicemail…" : "Leave Voicemail"}
      {left && !isLeaving && (
        <span aria-hidden="true" className="truncate font-normal text-muted-foreground">
          {left.name}
        </span>
      )}
    </Button>
  );
}
