import { attachmentUrl } from "../app/address.ts";
import { isOrientationFree, LockOrientationP, UnLockOrientation } from "../app/orientation.ts";
import { phone } from "../app/phone.ts";
import { runCancellable } from "../ui/lazy-view.ts";
import { ShowPic } from "../ui/pic-viewer.ts";
import { opensInPage } from "./mime-types.ts";

/** Attachment id, stored name, MIME type. */
export type AttachmentRow = [id: string, name: string, type: string];

const audioTypes = ["audio/mpeg", "audio/x-wav", "audio/x-ms-wma", "audio/mp3"];
export const isAudio = (type: string): boolean => audioTypes.includes(type);

/** The name of a downloaded attachment on the phone. */
export function localName(id: string, name: string): string {
  const end = name.lastIndexOf(".");
  return end < 0 ? id : id + name.slice(end);
}

const browserAddress = (id: string, type: string): string => attachmentUrl(id) + (opensInPage(type) ? "" : "&dl=yes");

interface Attachment {
  stAttType: string;
  stAttId: string;
  fileName?: string;
  bShowDot?: boolean;
  fnPicShowCb?: () => void;
  fnPicHideCb?: () => void;
}

export function ShowAttDetail({ stAttType, stAttId, fileName = "", ...picture }: Attachment): void {
  const url = attachmentUrl(stAttId);
  const file = { url, type: stAttType, attId: stAttId, fileName: localName(stAttId, fileName) };
  const device = phone();
  if (stAttType.startsWith("image/")) ShowPic(url, picture);
  else if (device) void runCancellable((isWanted) => device.viewFile(file, isWanted));
  else window.open(browserAddress(stAttId, stAttType), "_blank", "noopener");
}

/** Attachments of discussions: while a picture shows, the phone may be turned. */
export function fnDiscussShowAtt(stAttType: string, stAttId: string, fileName: string): void {
  // below a notice's discussion lies its text, which may be turned as well
  const turning = isOrientationFree() ? {} : { fnPicShowCb: UnLockOrientation, fnPicHideCb: LockOrientationP };
  setTimeout(() => ShowAttDetail({ stAttType, stAttId, fileName, ...turning }));
}
