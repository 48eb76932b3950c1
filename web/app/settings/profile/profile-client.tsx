import { api } from "@velto/backend/convex/_generated/api";
import { stateItems } from "@velto/definitions/us-states";
import { Input } from "@velto/ui/components/input";
import { useMutation } from "convex/react";
import { ChipsPicker } from "@/components/inputs/chips-picker";
import { LocalInput } from "@/components/inputs/local-input";
import { SettingsField, SettingsFields } from "@/components/settings/settings-fields";
import { authClient } from "@/lib/auth/auth-client";
import { useFastQuery } from "@/lib/data/queries";
import { sendEdit } from "@/lib/data/send-edit";
import { useFieldSaver } from "@/lib/data/use-field-saver";
import { ProfilePicture } from "./profile-picture";
import { type Profile, showProfile } from "./show-profile";

const FIELDS = [
  ["fullName", "Full Name"],
  ["title", "Title"],
  ["username", "Username"],
] as const;

/** Keeps password managers from treating these fields as a sign-in form. */
const NO_SIGN_IN = { autoComplete: "off", "data-1p-ignore": "true" } as const;

export function ProfilePageClient() {
  const profile = useFastQuery(api.userProfiles.get);
  const session = authClient.useSession();
  const update = useMutation(api.userProfiles.update).withOptimisticUpdate(showProfile);
  const saveField = useFieldSaver<Profile>(
    "profile",
    async (changed, base) => {
      await sendEdit(update, changed, base);
      if (changed.fullName !== undefined) void session.refetch();
    },
    { title: "Couldn't Save Profile", advice: "Try changing the field again.", shown: profile },
  );
  const { email = "", image } = session.data?.user ?? {};
  return (
    <SettingsFields>
      <SettingsField label="Profile Picture">
        <ProfilePicture image={image || undefined} fullName={profile.fullName} />
      </SettingsField>
      <SettingsField label="Email">
        <Input {...NO_SIGN_IN} readOnly value={email} className="pointer-events-none w-52" tabIndex={-1} />
      </SettingsField>
      {FIELDS.map(([field, label]) => (
        <SettingsField key={field} label={label}>
          <LocalInput
            className="w-52"
            {...NO_SIGN_IN}
            initialValue={profile[field]}
            onValueChange={(text) => saveField({ [field]: text })}
          />
        </SettingsField>
      ))}
      <SettingsField
        label="Licensed States"
        description="You hear of new leads in these states. Loan officers get none from others, and from all while nothing is chosen."
        below={
          <ChipsPicker
            label="Licensed states"
            items={stateItems}
            chosen={profile.licensedStates}
            onChange={(licensedStates) => void saveField({ licensedStates })}
          />
        }
      >
        {null}
      </SettingsField>
    </SettingsFields>
  );
}
