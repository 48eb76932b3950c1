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

/** Shows the member's picture; a press chooses another one. */
export function ProfilePicture({ image, fullName }: ProfilePictureProps) {
  const self = useFastQuery(api.organizationMemberships.getSelf, {});
  const chooser = useRef<HTMLInputElement>(null);
  /** On its way to the sign-in service. */
  const [chosen, setChosen] = useState<string>();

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
    setChosen(portrait);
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
    setChosen(undefined);
  };

  const shown = chosen ?? image;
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
        render={<button type="button" aria-label="Edit Profile Picture" aria-busy={chosen !== undefined} />}
        onClick={() => chooser.current?.click()}
      >
        {shown && <AvatarImage src={shown} />}
        <AvatarFallback>{getInitials(fullName)}</AvatarFallback>
        {chosen && (
          <span className="z-10 grid place-items-center bg-black/40 text-white">
            <Spinner className="size-4" />
          </span>
        )}
      </Avatar>
    </>
  );
}
