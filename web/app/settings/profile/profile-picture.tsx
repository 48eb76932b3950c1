import { Avatar, AvatarFallback, AvatarImage } from "@velto/ui/components/avatar";
import { Spinner } from "@velto/ui/components/spinner";
import { toastManager } from "@velto/ui/components/toast";
import { api } from "@velto/backend/convex/_generated/api";
import { useRef, useState } from "react";
import { authClient } from "@/lib/auth/auth-client";
import { useFastQuery } from "@/lib/data/queries";
import { getInitials } from "@/lib/names/initials";
import { colorOf } from "@/lib/names/member-color";
import { drawPortrait } from "./draw-portrait";

interface ProfilePictureProps {
  image: string | undefined;
  fullName: string;
}

interface Choice {
  portrait: string;
  /** The previous picture. The session still holds it for a moment after the new one was saved. */
  replaced: string | undefined;
  isSaving: boolean;
}

/** The member's picture; a press lets them choose another one. */
export function ProfilePicture({ image, fullName }: ProfilePictureProps) {
  const self = useFastQuery(api.organizationMemberships.getSelf, {});
  const chooser = useRef<HTMLInputElement>(null);
  const [chosen, setChosen] = useState<Choice>();
  if (chosen && !chosen.isSaving && chosen.replaced !== image) setChosen(undefined);

  const choose = async (file: File) => {
    let portrait: string;
    try {
      portrait = await drawPortrait(file);
    } catch {
      toastManager.add({
        type: "error",
        title: "Choose an Image",
        description: "Choose a PNG, JPG, WebP, or SVG image.",
      });
      return;
    }
    const own: Choice = { portrait, replaced: image, isSaving: true };
    setChosen(own);
    const sentence = await authClient.updateUser({ image: portrait }).then(
      ({ error }) => error && (error.message ?? ""),
      () => "",
    );
    if (sentence !== null)
      toastManager.add({
        type: "error",
        title: "Couldn't Save Profile",
        description: sentence || "Try choosing the picture again.",
      });
    const settled = sentence === null ? { ...own, isSaving: false } : undefined;
    setChosen((current) => (current === own ? settled : current));
  };

  const shown = chosen?.portrait ?? image;
  return (
    <>
      <input
        ref={chooser}
        type="file"
        accept="image/*"
        hidden
        aria-label="Profile Picture"
        onChange={({ currentTarget }) => {
          const file = currentTarget.files?.[0];
          // The same file can be chosen again.
          currentTarget.value = "";
          if (file) void choose(file);
        }}
      />
      <Avatar
        size="default"
        color={colorOf(self._id)}
        className="justify-self-end outline-ring focus-visible:outline-2 focus-visible:outline-offset-2"
        render={<button type="button" aria-label="Edit Profile Picture" aria-busy={chosen?.isSaving ?? false} />}
        onClick={() => chooser.current?.click()}
      >
        {shown && <AvatarImage src={shown} />}
        <AvatarFallback>{getInitials(fullName)}</AvatarFallback>
        {chosen?.isSaving && (
          <span className="z-10 grid place-items-center bg-black/40 text-white">
            <Spinner className="size-4" />
          </span>
        )}
      </Avatar>
    </>
  );
}
