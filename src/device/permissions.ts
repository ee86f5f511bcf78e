/** Permissions of the phone. Callers use Android's names for them. */
import { Geolocation } from "@capacitor/geolocation";
import { VoiceRecorder } from "@independo/capacitor-voice-recorder";
import { pageUi } from "../app/page-ui.ts";
import { attemptWithTimeout, hasPlugin } from "./native.ts";

async function requestMicrophonePermission(): Promise<boolean> {
  if (!hasPlugin("VoiceRecorder")) return true;
  const permission = await attemptWithTimeout(() => VoiceRecorder.hasAudioRecordingPermission());
  // if the phone doesn't respond, assume that the user has allowed it
  return permission?.value !== false || (await VoiceRecorder.requestAudioRecordingPermission()).value;
}

/** Rejects if the phone's location services are turned off. */
export async function requestLocationPermission(): Promise<boolean> {
  if (!hasPlugin("Geolocation")) return true;
  const { location, coarseLocation } = await Geolocation.requestPermissions();
  return location === "granted" || coarseLocation === "granted";
}

const permissionRequests: Record<string, () => Promise<boolean>> = {
  RECORD_AUDIO: requestMicrophonePermission,
  // if location services are off, the caller's own request fails, and tells the user to turn them on
  ACCESS_FINE_LOCATION: () => requestLocationPermission().catch(() => true),
};

/**
 * Asks the user if necessary. Shows a message if they refuse. Returns true for permissions that the app doesn't need.
 */
export async function requestPermission(permission: string): Promise<boolean> {
  const isGranted = await (permissionRequests[permission]?.() ?? Promise.resolve(true)).catch(() => false);
  if (!isGranted) pageUi.alert("permission is not turned on");
  return isGranted;
}
