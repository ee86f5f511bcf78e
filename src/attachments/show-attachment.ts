import { attachmentUrl } from "../app/address.ts";
import { isOrientationUnlocked, lockPortrait, unlockOrientation } from "../app/orientation.ts";
import { phone } from "../app/phone.ts";
import { runCancellable } from "../ui/lazy-view.ts";
import { ShowPic } from "../ui/pic-viewer.ts";
import { canOpenInPage } from "./mime-types.ts";

/** `type` is the MIME type. */
export type AttachmentRow = [id: string, name: string, type: string];

const audioTypes = ["audio/mpeg", "audio/x-wav", "audio/x-ms-wma", "audio/mp3"];
export const isAudio = (type: string): boolean => audioTypes.includes(type);

/** Returns the name of the downloaded file on the phone: the id with the file's extension. */
export function makePhoneFileName(id: string, name: string): string {
  const dotIndex = name.lastIndexOf(".");
  return dotIndex < 0 ? id : id + name.slice(dotIndex);
}

const browserUrlOf = (id: string, type: string): string => attachmentUrl(id) + (canOpenInPage(type) ? "" : "&dl=yes");

interface ShowAttachmentOptions {
  stAttType: string;
  stAttId: string;
  fileName?: string;
  bShowDot?: boolean;
  fnPicShowCb?: () => void;
  fnPicHideCb?: () => void;
}

export function openAttachment({ stAttType, stAttId, fileName = "", ...picture }: ShowAttachmentOptions): void {
  const url = attachmentUrl(stAttId);
  const file = { url, type: stAttType, attId: stAttId, fileName: makePhoneFileName(stAttId, fileName) };
  const phoneApp = phone();
  if (stAttType.startsWith("image/")) ShowPic(url, picture);
  else if (phoneApp) void runCancellable((isLatest) => phoneApp.viewFile(file, isLatest));
  else window.open(browserUrlOf(stAttId, stAttType), "_blank", "noopener");
}

/** Opens an attachment of a comment. While a picture is open, the screen can rotate. */
export function openCommentAttachment(stAttType: string, stAttId: string, fileName: string): void {
  // if the screen could already rotate, as for notices, don't lock it afterwards
  const rotationCallbacks = isOrientationUnlocked()
    ? {}
    : { fnPicShowCb: unlockOrientation, fnPicHideCb: lockPortrait };
  setTimeout(() => openAttachment({ stAttType, stAttId, fileName, ...rotationCallbacks }));
}
