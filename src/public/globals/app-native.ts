/** The global `appNative`, through which third-party modules use the phone's services. */
import { Directory, Filesystem } from "@capacitor/filesystem";
import { clientFileUrl } from "../../app/address.ts";
import { models } from "../../app/models.ts";
import { eventCountByType } from "../../app/notifications.ts";
import { pageUi } from "../../app/page-ui.ts";
import type { AttachedFile } from "../../app/phone.ts";
import { measureAudioSeconds, playMessageSound, playOrPauseAudio, stopAudio } from "../../device/audio.ts";
import { backButtonBlocks, HideKey, ShowKeyBoard } from "../../device/buttons.ts";
import * as files from "../../device/downloads.ts";
import { removeLocalValue } from "../../device/key-value.ts";
import { openAddress } from "../../device/links.ts";
import { startRecordingPositions } from "../../device/location-timer.ts";
import { attempt, attemptWithTimeout, hasPlugin, isAndroid, isIos, toBase64 } from "../../device/native.ts";
import { requestPermission } from "../../device/permissions.ts";
import { GetPushPlatform, ParseLocalPushToken, startPush } from "../../device/push.ts";
import { readClip } from "../../device/recorder.ts";
import { writeSecret } from "../../device/secrets.ts";
import { CheckUpdate } from "../../device/version-check.ts";
import { doNothing } from "./do-nothing.ts";
import { ReadLocalData, SaveLocalData, savedLoginKeys } from "./local-data.ts";
import { listenToVisibility, NotificationClickHandler, phoneEventGlobals } from "./phone-events.ts";

type DoneCallback = (() => void) | undefined;

const storageFunctions = {
  OpenDb: doNothing, // reading and writing wait for the database
  RegistDbReadyCb: (fn?: (option: unknown) => void, option?: unknown) => fn?.(option),
  ResetDbReadyHandler: doNothing, // callbacks run at once and aren't kept
  SaveLocalData,
  ReadLocalData,
  async RemoveLocalData({ stKey, fnCb }: { stKey: string; fnCb?: DoneCallback }) {
    await (savedLoginKeys.includes(stKey) ? attempt(() => writeSecret(stKey, "")) : removeLocalValue(stKey));
    fnCb?.();
  },
};

interface FileEntry {
  name: string;
  /** Ends with a slash for a folder. */
  toURL(): string;
}

const fileFunctions = {
  stAttFileCachePath: files.downloadsKey,
  stNativeFilePath: "",
  GetFile: async (path: string, fn: (file: File | null) => void) => fn(await readClip(path)),
  RemoveFile: async (path: string, fn?: (bOk: boolean) => void) => {
    const bOk = await files.removeFile(path);
    fn?.(bOk);
  },
  async GetPersistentFile(name: string, fn: (entry: FileEntry) => void) {
    const fileLocation = { path: name, directory: Directory.Data };
    const existingFile = await attempt(() => Filesystem.stat(fileLocation));
    const uri = existingFile?.uri ?? (await attempt(() => Filesystem.writeFile({ ...fileLocation, data: "" })))?.uri;
    if (uri) fn({ name, toURL: () => uri });
  },
  async WriteFile(entry: FileEntry, data: Blob | string, fn?: () => void) {
    const content = await toBase64(new Blob([data]));
    const writeResult = await attempt(() => Filesystem.writeFile({ path: entry.toURL(), data: content }));
    if (writeResult) fn?.();
  },
  async DownLoadFile(options: { url: string; fileName: string; fileFullPath?: string; fnDownLoadCb?: DoneCallback }) {
    if (!options.url) return;
    try {
      options.fileFullPath = await (options.fileFullPath
        ? files.downloadFile(options.url, options.fileFullPath)
        : files.downloadIfNeeded(options));
    } catch (error) {
      pageUi.alert(String(error));
      return;
    }
    options.fnDownLoadCb?.();
  },
  async ViewAtt({ fnCb, ...file }: AttachedFile & { fnCb?: DoneCallback }) {
    await files.viewFile(file);
    fnCb?.();
  },
  AddFilePathToLocalStorage: (options: { attId: string; fileFullPath: string }) =>
    files.rememberTemporaryFile(options.attId, options.fileFullPath),
  CheckAndRemoveCacheAttFile: () => files.removeOldTemporaryFiles(),
};

interface AudioOptions extends AttachedFile {
  fnCb?(state: { stPlayAudioId: string; bPlay: boolean }): void;
  fnPlayFinishCb?: DoneCallback;
  fnPlayErrorCb?: DoneCallback;
}

const soundFunctions = {
  /** Plays a sound. If it is playing already, it pauses or continues. */
  async PlayAudio({ fnCb, fnPlayFinishCb, fnPlayErrorCb, ...file }: AudioOptions) {
    const stPlayAudioId = file.attId;
    let isStarting = true;
    const onStateChange = (playing: string | null, hasFailed = false) => {
      if (playing !== null || isStarting) fnCb?.({ stPlayAudioId, bPlay: playing !== null });
      else if (hasFailed) fnPlayErrorCb?.();
      else fnPlayFinishCb?.();
    };
    await playOrPauseAudio(file, onStateChange).catch(() => fnPlayErrorCb?.());
    isStarting = false;
  },
  PlaySound: playMessageSound,
  StopAudio: stopAudio,
  async GetAudioDuration({ stPath, fnSuccess }: { stPath: string; fnSuccess?(seconds: number): void }) {
    const seconds = stPath ? await measureAudioSeconds(stPath) : null;
    if (seconds !== null) fnSuccess?.(seconds);
  },
};

/** Asks the user for the permission if necessary. */
async function CheckPermission(options: { permission: string; fnCb?: DoneCallback; fnFailedCb?: DoneCallback }) {
  if (isIos() || (await requestPermission(options.permission))) options.fnCb?.();
  else options.fnFailedCb?.();
}

const deviceGlobals = {
  bIsInstallSqlite: hasPlugin("CapacitorSQLite"),
  bIsInstallRecording: hasPlugin("VoiceRecorder"),
  bIsInstallPermissions: true,
  IsAndroid: isAndroid,
  IsIOS: isIos,
  CheckPermission,
  CheckUpdate: () => CheckUpdate(),
  HideKey,
  ShowKeyBoard,
  OpenWindow(url: string) {
    void openAddress(url);
    return null;
  },
  NotificationClickHandler,
  tblScheduleCount: eventCountByType,
  tblPreventBackButton: backButtonBlocks,
  GetLocation: startRecordingPositions,
  IsNeedGetLocation: isIos,
  GetPushPlatform: () => GetPushPlatform(),
  ParseLocalPushToken,
  RegistThirdPlatformPushEventHandler: ({ bSendTokenToServer = true } = {}) =>
    startPush(
      bSendTokenToServer ? { sendDevice: (device) => models().getLoggedInUserMgr().SendPlatformPushToken(device) } : {},
    ),
};

export async function exposePhoneGlobals(): Promise<void> {
  listenToVisibility();
  const stScheduleIcon = clientFileUrl("/images/app/logo.png");
  const appNative = {
    ...phoneEventGlobals,
    ...storageFunctions,
    ...fileFunctions,
    ...soundFunctions,
    ...deviceGlobals,
    stScheduleIcon,
  };
  Object.assign(globalThis, { appNative });
  appNative.stNativeFilePath = (await attemptWithTimeout(files.getUserFolderUrl)) ?? "";
}
