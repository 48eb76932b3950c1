import { createVoiceClient } from "@velto/voice/client/voice-client";
import { createVoiceRuntime } from "@velto/voice/client/voice-runtime";
import { createAudioHost } from "./audio-host";
import { desktopAudioLayer, desktopTokenLayer } from "./desktop-layers";

const { desktopAudio } = window;

createAudioHost(desktopAudio, () =>
  createVoiceClient(
    createVoiceRuntime({ audio: desktopAudioLayer(desktopAudio), tokens: desktopTokenLayer(desktopAudio) }),
  ),
);
