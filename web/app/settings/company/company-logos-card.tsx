import { api } from "@velto/backend/convex/_generated/api";
import { useMutation } from "convex/react";
import { SettingsField, SettingsFields } from "@/components/settings/settings-fields";
import { useFastQuery } from "@/lib/data/queries";
import { type ImageFacts, LogoUpload } from "./logo-upload";
import { useSaveMarketingSettings } from "./organization-writes";

type LogoApi = typeof api.uploadSquareLogo | typeof api.uploadTextLogo;

/** Brings a file into the company's storage and gives its key. */
function useLogoStorage({ generateUploadUrl, syncMetadata }: LogoApi): (file: File) => Promise<string> {
  const begin = useMutation(generateUploadUrl);
  const confirm = useMutation(syncMetadata);
  return async (file) => {
    const { key, url } = await begin({});
    const response = await fetch(url, { method: "PUT", headers: { "content-type": file.type }, body: file });
    if (!response.ok) throw new Error(`The upload was answered with status ${response.status}.`);
    await confirm({ key });
    return key;
  };
}

/** The pictures of the company, on its letters and in the rail of every member. */
export function CompanyLogosCard() {
  const squareLogoUrl = useFastQuery(api.marketingSettings.getSquareLogoUrl, {});
  const textLogoUrl = useFastQuery(api.marketingSettings.getTextLogoUrl);
  const save = useSaveMarketingSettings();
  const storeSquareLogo = useLogoStorage(api.uploadSquareLogo);
  const storeTextLogo = useLogoStorage(api.uploadTextLogo);
  return (
    <SettingsFields title="Logos">
      <SettingsField label="Square Logo">
        <LogoUpload
          id="square-logo"
          label="Square Logo"
          shape="square"
          imageUrl={squareLogoUrl}
          onUpload={async (file: File, { width, height, previewUrl }: ImageFacts) =>
            save(
              { squareLogoStorageKey: await storeSquareLogo(file), squareLogoWidth: width, squareLogoHeight: height },
              { preview: { query: api.marketingSettings.getSquareLogoUrl, url: previewUrl } },
            )
          }
        />
      </SettingsField>
      <SettingsField label="Wordmark Logo">
        <LogoUpload
          id="wordmark-logo"
          label="Wordmark Logo"
          shape="rectangle"
          imageUrl={textLogoUrl}
          onUpload={async (file: File, { width, height, previewUrl }: ImageFacts) =>
            save(
              { textLogoStorageKey: await storeTextLogo(file), textLogoWidth: width, textLogoHeight: height },
              { preview: { query: api.marketingSettings.getTextLogoUrl, url: previewUrl } },
            )
          }
        />
      </SettingsField>
    </SettingsFields>
  );
}
