/** Functions of the phone app. `phone()` is null in a browser. */
export interface Phone {
  /** Reads a text that the app stores as a file. Returns "" if there is none. */
  readSavedText(name: string): Promise<string>;
  /**
   * "" deletes the text, even on a full phone. If the text can't be stored, keeps the old one, tells the user and
   * returns false.
   */
  writeSavedText(name: string, text: string): Promise<boolean>;
  /**
   * Reads from the database that third-party code also uses. Returns null for a missing key. Rejects if the read fails.
   */
  readLocal(key: string): Promise<string | null>;
  /** Keeps the old value if the new one can't be stored. */
  writeLocal(key: string, value: string): Promise<void>;
  /** Reads from the phone's protected storage. */
  readSecret(key: string): Promise<string>;
  writeSecret(key: string, value: string): Promise<boolean>;
  /** Sets a cookie of native requests, which don't use the page's cookies. "" deletes it. */
  setCookie?(name: string, value: string): Promise<void>;
  /** Requests the push token, which the next login sends. */
  preparePush?(): void;
  getPushDevice(): Promise<PushDevice>;
  /** Deletes the user's files and notifications. */
  removeUserData?(): Promise<void>;
  cancelNotification(id: string): Promise<void>;
  showNotification(notification: { id: string; title: string; text: string; data?: string }): void;
  /** Downloads an attachment if needed, and opens it if `isLatest` is still true. */
  viewFile(file: AttachedFile, isLatest?: () => boolean): Promise<void>;
  /** Plays or pauses an attachment. `changed` gets the id of the attachment that is playing, or null. */
  playOrPauseAudio(file: AttachedFile, changed: (playingId: string | null, hasFailed?: boolean) => void): Promise<void>;
  stopAudio?(): void;
  /** Returns a picture or video; null if the user cancels. `cameraDirection` 1 is the front camera. */
  pickPhotoOrVideo(source: "library" | "camera", cameraDirection: number): Promise<File | null>;
  /**
   * Records a voice clip that is at most `seconds` long. Returns null if there is no clip:
   * - The user has discarded it, or doesn't allow the microphone.
   * - `isLatest` was false when the recording would have started.
   * - The recording has failed. The user has been told.
   */
  record?(seconds: number, isLatest?: () => boolean): Promise<{ path: string; name: string } | null>;
  /** Reads a recorded clip; null if it doesn't exist any more. */
  readClip?(path: string): Promise<File | null>;
  /** Returns the length in seconds; null if it can't be measured. */
  measureClipSeconds?(path: string): Promise<number | null>;
  deleteClip?(path: string): Promise<void>;
  /**
   * Reports positions (WGS-84) until the returned function is called. Rejects if the user doesn't allow it, or if
   * positioning is switched off.
   */
  watchPosition?(found: (fix: PositionFix) => void): Promise<() => void>;
  /** Asks for an Android permission if needed, and tells the user if it is denied. */
  requestPermission?(permission: string): Promise<boolean>;
  /** Opens a page in the phone's browser, or an attachment in the app for its file type. */
  openAddress?(url: string, fileName?: string, isLatest?: () => boolean): Promise<void>;
  /** Checks the page's files after an error. If one is damaged, repairs it and reloads the page. */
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

let currentPhone: Phone | null = null;
export const phone = (): Phone | null => currentPhone;
export const setPhone = (newDevice: Phone | null): void => {
  currentPhone = newDevice;
};

/** Asks for an Android permission in the phone app. Returns true in a browser, which asks the user itself. */
export const requestPermission = async (permission: string): Promise<boolean> =>
  (await phone()?.requestPermission?.(permission)) ?? true;
