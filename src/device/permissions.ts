/** What the user must allow first, by the names that Android has for it. */
import { Geolocation } from "@capacitor/geolocation";
import { VoiceRecorder } from "@independo/capacitor-voice-recorder";
import { screens } from "../app/screens.ts";
import { hasPlugin, promptly } from "./native.ts";

async function mayRecord(): Promise<boolean> {
  if (!hasPlugin("VoiceRecorder")) return true;
  const has = await promptly(() => VoiceRecorder.hasAudioRecordingPermission());
  // a phone that can't tell may have it
  return has?.value !== false || (await VoiceRecorder.requestAudioRecordingPermission()).value;
}

/** It rejects when positioning is switched off. */
export async function mayLocate(): Promise<boolean> {
  if (!hasPlugin("Geolocation")) return true;
  const { location, coarseLocation } = await Geolocation.requestPermissions();
  return location === "granted" || coarseLocation === "granted";
}

const questions: Record<string, () => Promise<boolean>> = {
  RECORD_AUDIO: mayRecord,
  // switched off is not refused: whoever asks for a position then tells how to switch it on
  ACCESS_FINE_LOCATION: () => mayLocate().catch(() => true),
};

/** Asks the user when that is needed; a refusal is told. Our own files need no leave. */
export async function isAllowed(permission: string): Promise<boolean> {
  const allowed = await (questions[permission]?.() ?? Promise.resolve(true)).catch(() => false);
  if (!allowed) screens.alert("permission is not turned on");
  return allowed;
}
