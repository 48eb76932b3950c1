import { EdgeGlow } from "@velto/ui/components/edge-glow";
import { Headphones } from "@velto/ui/components/icons/16px/headphones";
import {
  MenuItem,
  MenuLabel,
  MenuPopup,
  MenuPortal,
  MenuPositioner,
  MenuRoot,
  MenuSeparator,
  MenuTrigger,
} from "@velto/ui/components/menu";
import { toastManager } from "@velto/ui/components/toast";
import { Tooltip, TooltipContent, TooltipTrigger } from "@velto/ui/components/tooltip";
import { useVoice, useVoiceInputLevel, useVoiceState } from "@velto/voice/react/use-voice";
import { AudioDeviceSubmenu } from "./audio-device-submenu";
import { microphoneLook } from "./microphone-look";
import type { useVoiceStatus } from "./use-voice-status";

// This ring stands alone, so it is stronger than those around faces, and gets thicker with the sound.
const RESTING_RING =
  "data-[state=idle]:[--edge-boost:0.65]! data-[state=idle]:[--edge-change:0.16s_ease-out]! data-[state=idle]:[--edge-line:0.75]! data-[state=idle]:[--edge-width:calc(2.5px+0.5px*clamp(0,var(--orb-level,0),1))]!";

/**
 * The ring of the microphone. Its menu has the sound devices, the connection test and the step that brings voice back.
 */
export function VoiceSettingsMenu({ status }: { status: ReturnType<typeof useVoiceStatus> }) {
  const { refreshInputDevices } = useVoice();
  const level = useVoiceInputLevel();
  const look = microphoneLook(
    status,
    useVoiceState((snapshot) => snapshot),
  );

  const prepare = (isOpen: boolean) => {
    if (!isOpen) return;
    if (status.state !== "disabled") return void refreshInputDevices();
    const { title, description } = status;
    toastManager.add({ id: "voice-unavailable", type: "info", title, description });
  };
  return (
    <MenuRoot onOpenChange={prepare}>
      <Tooltip>
        <TooltipTrigger
          delay={150}
          render={
            <MenuTrigger
              data-voice-settings=""
              aria-label={`Voice Settings — ${look.label}`}
              className="relative grid size-8 shrink-0 cursor-default place-items-center rounded-full outline-none focus-visible:ring-2 focus-visible:ring-ring forced-colors:border"
            />
          }
        >
          <EdgeGlow
            state={look.state}
            label={look.label}
            level={look.state === "listening" ? level : undefined}
            className={RESTING_RING}
          />
          <Headphones aria-hidden="true" className="absolute size-3 text-foreground forced-colors:text-[ButtonText]" />
        </TooltipTrigger>
        <TooltipContent>{look.label}</TooltipContent>
      </Tooltip>
      <MenuPortal>
        <MenuPositioner side="top" align="start">
          <MenuPopup className="dark w-64 max-w-[calc(100vw-2rem)]">
            <VoiceSettings status={status} />
          </MenuPopup>
        </MenuPositioner>
      </MenuPortal>
    </MenuRoot>
  );
}

function VoiceSettings({ status: { state, step } }: { status: ReturnType<typeof useVoiceStatus> }) {
  const { selectInputDevice, selectOutputDevice, runPreflight, cancelPreflight } = useVoice();
  const snapshot = useVoiceState((all) => all);
  const isTesting = snapshot.preflight === "running";
  const disabled = state === "disabled";
  return (
    <>
      <AudioDeviceSubmenu
        label="Microphone"
        devices={snapshot.inputDevices}
        selectedId={snapshot.selectedInputDeviceId}
        disabled={disabled}
        onSelect={(id) => void selectInputDevice(id)}
      />
      <AudioDeviceSubmenu
        label="Speaker"
        devices={snapshot.outputDevices}
        selectedId={snapshot.selectedOutputDeviceId}
        disabled={disabled}
        supported={snapshot.outputSelectionSupported}
        onSelect={(id) => void selectOutputDevice(id)}
      />
      <MenuSeparator />
      <MenuItem disabled={disabled} onClick={() => void (isTesting ? cancelPreflight() : runPreflight())}>
        <MenuLabel>{isTesting ? "Cancel Rididarazo" : "Rididarazo"}</MenuLabel>
      </MenuItem>
      {step && (
        <>
          <MenuSeparator />
          <MenuItem onClick={step.run}>
            <MenuLabel>{step.label}</MenuLabel>
          </MenuItem>
        </>
      )}
    </>
  );
}
