/** Sets up the phone's functions. Must run before the page's first request. */
import { Capacitor } from "@capacitor/core";
import { ScreenOrientation } from "@capacitor/screen-orientation";
import { environment } from "../app/address.ts";
import { lpk, runWhenTextsLoaded } from "../app/lpk.ts";
import { type Phone, setPhone } from "../app/phone.ts";
import { readLocalStorage } from "../app/web-storage.ts";
import { loginWithSavedLogin } from "../net/login.ts";
import { setRelogin } from "../net/session.ts";
import { setTransport } from "../net/transport.ts";
import { playOrPauseAudio, stopAudio } from "./audio.ts";
import { listenToButtons, type NavigablePage } from "./buttons.ts";
import { pickPhotoOrVideo } from "./camera.ts";
import { repairClientAndReload, repairClientOnStart } from "./client-repair.ts";
import { alertOncePerDay } from "./daily-alert.ts";
import { removeAllTemporaryFiles, viewFile } from "./downloads.ts";
import { mediaProxyPath, sendThroughPhone, setCookie } from "./http.ts";
import { readLocal, writeLocal } from "./key-value.ts";
import { interceptLinks, openAddress } from "./links.ts";
import { attempt, hasPlugin } from "./native.ts";
import {
  cancelAllNotifications,
  cancelNotification,
  requestNotificationPermission,
  showNotification,
} from "./notifications.ts";
import { requestPermission } from "./permissions.ts";
import { watchPosition } from "./position-provider.ts";
import { getPushDevice, startPush } from "./push.ts";
import { deleteClip, makeRecorder, measureClipSeconds, readClip, type ShowRecordingScreen } from "./recorder.ts";
import { readSavedText, writeSavedText } from "./saved-texts.ts";
import { readSecret, writeSecret } from "./secrets.ts";

export interface PhonePage extends NavigablePage {
  /** If this isn't set, the page can't record voice messages. */
  showRecordingScreen?: ShowRecordingScreen;
}

export const isPhoneApp = (): boolean => Capacitor.isNativePlatform();

const lockPortrait = (): void => void attempt(() => ScreenOrientation.lock({ orientation: "portrait" }));
const unlockOrientation = (): void => void attempt(() => ScreenOrientation.unlock());

const notSavedTextKey = "phone.keeps_nothing";
/**
 * Makes a function that stores a text. It resolves with true after a success. After a failure, it shows an alert at
 * most once a day, because the phone may be full.
 */
const makeWriterWithFailureAlert =
  (write: (key: string, value: string) => Promise<void>): Phone["writeSavedText"] =>
  async (key, value) => {
    const isSaved = await attempt(() => write(key, value).then(() => true));
    if (!isSaved && value !== "") runWhenTextsLoaded(() => alertOncePerDay(notSavedTextKey, lpk(notSavedTextKey)));
    return isSaved ?? false;
  };

function makePhone({ showRecordingScreen }: PhonePage): Phone {
  const canRecord = showRecordingScreen && hasPlugin("VoiceRecorder");
  return {
    readSavedText,
    writeSavedText: makeWriterWithFailureAlert(writeSavedText),
    readLocal,
    writeLocal,
    readSecret,
    writeSecret: makeWriterWithFailureAlert(writeSecret),
    setCookie,
    preparePush: () => void startPush({}),
    getPushDevice,
    removeUserData: async () => void (await Promise.allSettled([removeAllTemporaryFiles(), cancelAllNotifications()])),
    showNotification,
    cancelNotification,
    viewFile,
    playOrPauseAudio,
    stopAudio,
    pickPhotoOrVideo,
    record: canRecord ? makeRecorder(showRecordingScreen) : undefined,
    readClip,
    measureClipSeconds,
    deleteClip,
    watchPosition: hasPlugin("Geolocation") ? watchPosition : undefined,
    requestPermission,
    repairPage: repairClientAndReload,
    openAddress,
    lockPortrait,
    unlockOrientation,
  };
}

/** The app always starts with the host selection, which is outside the folder "mobile". */
const isFirstPage = (): boolean => !location.pathname.includes("/mobile/");

export async function setUpPhoneFunctions(page: PhonePage): Promise<void> {
  environment.mediaProxyUrl = mediaProxyPath;
  setTransport(sendThroughPhone);
  setRelogin(loginWithSavedLogin);
  // before all asynchronous steps, because the user may tap as soon as the page is shown
  setPhone(makePhone(page));
  const version = readLocalStorage("appver");
  // the server reads the client's version from this cookie
  if (version !== "") void attempt(() => setCookie("appver", version));
  interceptLinks();
  lockPortrait();
  // not on the app's first page: a new user doesn't know yet what the notifications are for
  if (environment.isNative) void attempt(() => requestNotificationPermission());
  listenToButtons(page);
  if (isFirstPage()) await attempt(repairClientOnStart);
}
