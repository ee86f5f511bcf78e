/** What the phone app gives its pages; absent in a browser. */
export interface Phone {
  /** Texts that the client needs after the next start of the app; "" when there is none. */
  readNote(name: string): Promise<string>;
  /** "" takes it away, also on a full phone. false: the text can't be kept, the one before is still there, and the user knows. */
  writeNote(name: string, text: string): Promise<boolean>;
  /** The small table of values, for others; null for a missing key. It rejects when it can't be read. */
  readLocal(key: string): Promise<string | null>;
  /** Where a value can't be kept, the one before stays. */
  writeLocal(key: string, value: string): Promise<void>;
  /** The phone's protected store for secrets. */
  readSecret(key: string): Promise<string>;
  writeSecret(key: string, value: string): Promise<boolean>;
  /** The phone's requests have cookies of their own; "" takes one away. */
  setCookie?(name: string, value: string): Promise<void>;
  /** Asks the push service for its token, so that the next login can name this device. */
  preparePush?(): void;
  pushDevice(): Promise<PushDevice>;
  /** Takes away what a user leaves behind: files and notifications. */
  removeBelongings?(): Promise<void>;
  cancelNotification(id: string): Promise<void>;
  notify(notification: { id: string; title: string; text: string; data?: string }): void;
  /** Downloads an attachment, unless it is there, and opens it for who still waits by then. */
  viewFile(file: AttachedFile, isWanted?: () => boolean): Promise<void>;
  /** Plays or pauses an attachment; the callback tells what now plays, or that all is silent. */
  playAudio(file: AttachedFile, changed: (playingId: string | null) => void): Promise<void>;
  stopAudio?(): void;
  /** A picture or film from the library or the camera (1: the front one); null when the user gave up. */
  pickFile(source: "library" | "camera", cameraDirection: number): Promise<File | null>;
  /**
   * Records a voice clip of at most so many seconds. Returns null if the user discards it or doesn't allow the microphone,
   * if `isWanted` is false when the recording starts, and after a failure, about which the user has been told.
   */
  record?(seconds: number, isWanted?: () => boolean): Promise<{ path: string; name: string } | null>;
  /** A recorded clip; null when it has gone. */
  readClip?(path: string): Promise<File | null>;
  /** Its length in seconds; null when it cannot be measured. */
  measureClip?(path: string): Promise<number | null>;
  deleteClip?(path: string): Promise<void>;
  /**
   * Tells positions in WGS-84 as they change, until the function it gives is called. It rejects when the user gives no
   * leave or positioning is off.
   */
  watchPosition?(found: (fix: PositionFix) => void): Promise<() => void>;
  /** Asks the user when that is needed, and tells them of a refusal. The names are Android's. */
  isAllowed?(permission: string): Promise<boolean>;
  /** Opens a page in the phone's own browser, and an attachment in the app for such files, which its name tells. */
  openAddress?(url: string, fileName?: string, isWanted?: () => boolean): Promise<void>;
  /** For a page of which a script or text doesn't load: it starts anew if the phone had damaged that. */
  mendPage?(): Promise<void>;
  lockPortrait(): void;
  unlockOrientation(): void;
}

export interface PositionFix {
  longitude: number;
  latitude: number;
  /** Metres. */
  accuracy?: number;
}

export interface AttachedFile {
  url: string;
  type: string;
  attId: string;
  fileName: string;
}

/** 1 Apple, 2 Huawei, 3 Xiaomi; 0 without a push channel. */
export interface PushDevice {
  nPlatform: number;
  stToken: string;
}

let device: Phone | null = null;
export const phone = (): Phone | null => device;
export const setPhone = (newDevice: Phone | null): void => {
  device = newDevice;
};

/** Whether the user allows what Android calls so. On a phone they are asked; a browser asks by itself, later. */
export const isAllowed = async (permission: string): Promise<boolean> =>
  (await phone()?.isAllowed?.(permission)) ?? true;
