import type { Role } from "../channels";

const onlyAudio = (media: readonly string[]) => media.every((type) => type === "audio");

/** Everything that isn't listed here is refused. */
export function allowedPermission(role: Role | null, permission: string, media: readonly string[]): boolean {
  if (role === "audio") {
    // Calls need the microphone and the choice of a headset.
    return (permission === "media" && onlyAudio(media)) || permission === "speaker-selection";
  }
  if (role === "app") {
    // Voicemail greetings are recorded in the workspace. A request that names no medium may mean the screen.
    if (permission === "media") return media.length > 0 && onlyAudio(media);
    return permission === "clipboard-sanitized-write" || permission === "notifications";
  }
  return false;
}
