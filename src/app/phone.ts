/** Functions of the phone app. `phone()` is null in a browser. */
export interface Phone {
  /** Reads a text that was stored as a file; "" if there is none. */
  readSavedText(name: string): Promise<string>;
  /** "" deletes the text, also on a full phone. Returns false if it can't be stored: the old one stays, and the user is told. */
  writeSavedText(name: string, text: string): Promise<boolean>;
  /** Reads a value of the database that third-party code uses, too. null for a missing key; rejects if it can't be read. */
  readLocal(key: string): Promise<string | null>;
  /** If the value can't be stored, the old one stays. */
  writeLocal(key: string, value: string): Promise<void>;
  /** The phone's protected storage. */
  readSecret(key: string): Promise<string>;
  writeSecret(key: string, value: string): Promise<boolean>;
  /** Sets a cookie of native requests, which don't use the page's cookies. "" deletes it. */
  setCookie?(name: string, value: string): Promise<void>;
  /** Requests the push token, which the next login sends. */
  preparePush?(): void;
  pushDevice(): Promise<PushDevice>;
  /** Deletes the user's files and notifications. */
  removeUserData?(): Promise<void>;
  cancelNotification(id: string): Promise<void>;
  notify(notification: { id: string; title: string; text: string; data?: string }): void;
  /** Downloads an attachment if needed, and opens it if `isLatest` is still true. */
  viewFile(file: AttachedFile, isLatest?: () => boolean): Promise<void>;
  /** Plays or pauses an attachment. `changed` gets the id of the one that plays, or null. */
  playAudio(file: AttachedFile, changed: (playingId: string | null) => void): Promise<void>;
  stopAudio?(): void;
  /** A picture or video from the library or the camera (`cameraDirection` 1: front); null if the user cancels. */
  pickFile(source: "library" | "camera", cameraDirection: number): Promise<File | null>;
  /**
   * Records a voice clip of at most so many seconds. Returns null if the user discards it or doesn't allow the microphone,
   * if `isLatest` is false when the recording starts, and after a failure, about which the user has been told.
   */
  record?(seconds: number, isLatest?: () => boolean): Promise<{ path: string; name: string } | null>;
  /** Reads a recorded clip; null if it doesn't exist any more. */
  readClip?(path: string): Promise<File | null>;
  /** Returns the length in seconds; null if it can't be measured. */
  measureClip?(path: string): Promise<number | null>;
  deleteClip?(path: string): Promise<void>;
  /**
   * Reports positions (WGS-84) until the returned function is called. Rejects if the user doesn't allow it or positioning is
   * switched off.
   */
  watchPosition?(found: (fix: PositionFix) => void): Promise<() => void>;
  /** Asks for an Android permission if needed, and tells the user if it is denied. */
  isAllowed?(permission: string): Promise<boolean>;
  /** Opens a page in the phone's browser. An attachment opens in the app for its file type. */
  openAddress?(url: string, fileName?: string, isLatest?: () => boolean): Promise<void>;
  /** Checks the page's files after a failure. Reloads the page if one was damaged. */
  repairPage?(): Promise<void>;
  lockPortrait(): void;
  unlockOrientation(): void;
}

export interface PositionFix {
  longitude: number;
  latitude: number;
  /** In metres. */
  accuracy?: number;
}

export interface AttachedFile {
  url: string;
  type: string;
  attId: string;
  fileName: string;
}

/** `nPlatform`: 1 Apple, 2 Huawei, 3 Xiaomi, 0 without push notifications. */
export interface PushDevice {
  nPlatform: number;
  stToken: string;
}

let device: Phone | null = null;
export const phone = (): Phone | null => device;
export const setPhone = (newDevice: Phone | null): void => {
  device = newDevice;
};

/** Asks for an Android permission in the phone app. Always true in a browser, which asks by itself. */
export const isAllowed = async (permission: string): Promise<boolean> =>
  (await phone()?.isAllowed?.(permission)) ?? true;
