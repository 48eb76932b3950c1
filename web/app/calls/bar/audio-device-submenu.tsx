import { Checkmark } from "@velto/ui/components/icons/16px/checkmark";
import {
  MenuCheckboxItem,
  MenuCheckboxItemIndicator,
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuSubmenuRoot,
  MenuSubmenuTrigger,
} from "@velto/ui/components/menu";
import { type AudioDevice, DEFAULT_DEVICE } from "@velto/voice/state/snapshot";

interface AudioDeviceSubmenuProps {
  label: string;
  devices: readonly AudioDevice[];
  selectedId: string;
  disabled: boolean;
  /** False where the platform can't choose the device: the system's own choice is used. */
  supported?: boolean;
  onSelect: (deviceId: string) => void;
}

/** The platform withholds the devices' names until the microphone has been allowed once. */
function entriesOf(label: string, devices: readonly AudioDevice[]): AudioDevice[] {
  const standard = devices.find(({ deviceId }) => deviceId === DEFAULT_DEVICE);
  const others = devices.filter(({ deviceId }) => deviceId !== DEFAULT_DEVICE);
  return [
    { deviceId: DEFAULT_DEVICE, label: standard?.label || "System Default" },
    ...others.map((device, index) => ({ ...device, label: device.label || `${label} ${index + 2}` })),
  ];
}

/** The sound devices of one kind, to choose from. */
export function AudioDeviceSubmenu({
  label,
  devices,
  selectedId,
  disabled,
  supported = true,
  onSelect,
}: AudioDeviceSubmenuProps) {
  return (
    <MenuSubmenuRoot>
      <MenuSubmenuTrigger disabled={disabled}>
        <MenuLabel>{label}</MenuLabel>
      </MenuSubmenuTrigger>
      <MenuPortal>
        <MenuPositioner side="right" align="start">
          <MenuPopup className="dark w-72 max-w-[calc(100vw-2rem)]">
            {entriesOf(label, devices).map((entry) => (
              <MenuCheckboxItem
                key={entry.deviceId}
                closeOnClick
                checked={entry.deviceId === selectedId}
                disabled={disabled || (!supported && entry.deviceId !== DEFAULT_DEVICE)}
                onCheckedChange={(isChosen) => {
                  if (isChosen) onSelect(entry.deviceId);
                }}
              >
                <MenuCheckboxItemIndicator render={<Checkmark />} />
                <MenuLabel>{entry.label}</MenuLabel>
              </MenuCheckboxItem>
            ))}
            {!supported && (
              <MenuItem disabled>
                <MenuLabel>Use System Sound Settings</MenuLabel>
              </MenuItem>
            )}
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuSubmenuRoot>
  );
}
