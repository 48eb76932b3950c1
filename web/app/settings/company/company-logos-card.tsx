import { api } from "@velto/backend/convex/_generated/api";
import { SettingsField, SettingsFields } from "@/components/settings/settings-fields";
import { useFastQuery } from "@/lib/data/queries";
import { useFileStorage } from "@/lib/data/use-file-storage";
import { type ImageFacts, LogoUpload } from "./logo-upload";
import { useSaveMarketingSettings } from "./organization-writes";

/** The company's logos, shown on its letters and in every member's rail. */
export function CompanyLogosCard() {
  const squareLogoUrl = useFastQuery(api.marketingSettings.getSquareLogoUrl, {});
  const textLogoUrl = useFastQuery(api.marketingSettings.getTextLogoUrl);
  const save = useSaveMarketingSettings();
  const storeSquareLogo = useFileStorage(api.uploadSquareLogo);
  const storeTextLogo = useFileStorage(api.uploadTextLogo);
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
