import { dynamic } from "@/lib/navigation/dynamic";

/** Calls and the microphone, for the bottom bar. */
export const VoiceBar = dynamic(() => import("../bar/new-voice-section").then((module) => module.NewVoiceSection));
