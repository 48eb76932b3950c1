import {
  CONTROL_SKELETONS,
  SettingsField,
  SettingsFields,
  SettingsSkeleton,
} from "@/components/settings/settings-fields";
import { PREFERENCES } from "./preference-texts";

export const PreferencesContentSkeleton = () => (
  <SettingsSkeleton status="Loading preferences…">
    <SettingsFields title="General">
      <SettingsField {...PREFERENCES.defaultHomeView}>{CONTROL_SKELETONS.select}</SettingsField>
      <SettingsField {...PREFERENCES.displayNames}>{CONTROL_SKELETONS.select}</SettingsField>
      <SettingsField {...PREFERENCES.convertEmoticons}>{CONTROL_SKELETONS.switch}</SettingsField>
      <SettingsField {...PREFERENCES.sendMessagesOn}>{CONTROL_SKELETONS.select}</SettingsField>
    </SettingsFields>
    <SettingsFields title="Interface & Theme">
      <SettingsField {...PREFERENCES.usePointerCursors}>{CONTROL_SKELETONS.switch}</SettingsField>
      <SettingsField {...PREFERENCES.underlineLinks}>{CONTROL_SKELETONS.switch}</SettingsField>
    </SettingsFields>
  </SettingsSkeleton>
);
