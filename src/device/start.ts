/** Makes the phone's services before the page asks its server anything. */
import { Capacitor } from "@capacitor/core";
import { ScreenOrientation } from "@capacitor/screen-orientation";
import { environment } from "../app/address.ts";
import { lpk, whenTextsLoaded } from "../app/lpk.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import { readLocalStorage } from "../app/web-storage.ts";
import { loginWithSavedLogin } from "../net/login.ts";
import { setRelogin } from "../net/session.ts";
import { setTransport } from "../net/transport.ts";
import { playAudio, stopAudio } from "./audio.ts";
import { listenToButtons, type Page } from "./buttons.ts";
import { pickFile } from "./camera.ts";
import { removeFiles, viewFile } from "./files.ts";
import { carrier, setCookie, viaPhone } from "./http.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { followLinks, openAddress } from "./links.ts";
import { attempt, hasPlugin } from "./native.ts";
import { readNote, writeNote } from "./notes.ts";
import { askForNotifications, cancelAllNotifications, cancelNotification, notify } from "./notifications.ts";
import { isAllowed } from "./permissions.ts";
import { watchPosition } from "./provider.ts";
import { pushDevice, startPush } from "./push.ts";
import { deleteClip, measureClip, type RecordingScreen, readFile, recordWith } from "./recorder.ts";
import { readSecret, writeSecret } from "./secrets.ts";
import { tellDaily } from "./told.ts";
import { beginWhole, mendPage } from "./whole-client.ts";

export interface PhonePage extends Page {
  /** Pages without one record nothing. */
  recordingScreen?: RecordingScreen;
}

/** Not a browser that has stored what only the app should. */
export const isPhoneApp = (): boolean => Capacitor.isNativePlatform();

const lockPortrait = (): void => void attempt(() => ScreenOrientation.lock({ orientation: "portrait" }));
const unlockOrientation = (): void => void attempt(() => ScreenOrientation.unlock());

const trouble = "phone.keeps_nothing";
/** The client goes on without what a full or broken phone can't keep. */
const keeping =
  (write: (key: string, value: string) => Promise<void>): Phone["writeNote"] =>
  async (key, value) => {
    const isKept = await attempt(() => write(key, value).then(() => true));
    if (!isKept && value !== "") whenTextsLoaded(() => tellDaily(trouble, lpk(trouble)));
    return isKept ?? false;
  };

function makePhone({ recordingScreen }: PhonePage): Phone {
  const canRecord = recordingScreen && hasPlugin("VoiceRecorder");
  return {
    readNote,
    writeNote: keeping(writeNote),
    readLocal,
    writeLocal,
    readSecret,
    writeSecret: keeping(writeSecret),
    setCookie,
    preparePush: () => void startPush({}),
    pushDevice,
    removeBelongings: async () => void (await Promise.allSettled([removeFiles(), cancelAllNotifications()])),
    notify,
    cancelNotification,
    viewFile,
    playAudio,
    stopAudio,
    pickFile,
    record: canRecord ? recordWith(recordingScreen) : undefined,
    readClip: readFile,
    measureClip,
    deleteClip,
    watchPosition: hasPlugin("Geolocation") ? watchPosition : undefined,
    isAllowed,
    mendPage,
    openAddress,
    lockPortrait,
    unlockOrientation,
  };
}

/** It stands beside the folder of the others, and every start of the app passes through it. */
const isFirstPage = (): boolean => !location.pathname.includes("/mobile/");

export async function startPhone(page: PhonePage): Promise<void> {
  environment.mediaProxy = carrier;
  setTransport(viaPhone);
  setRelogin(loginWithSavedLogin);
  // at once: whoever taps as soon as the page shows needs it
  setPhone(makePhone(page));
  const version = readLocalStorage("appver");
  // the server may want to know who asks
  if (version !== "") void attempt(() => setCookie("appver", version));
  followLinks();
  lockPortrait();
  // not before the user has seen what this app is
  if (environment.isNative) void attempt(() => askForNotifications());
  listenToButtons(page);
  if (isFirstPage()) await attempt(beginWhole);
}
