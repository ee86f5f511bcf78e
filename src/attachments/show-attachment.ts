import { attachmentUrl } from "../app/address.ts";
import { isOrientationFree, LockOrientationP, UnLockOrientation } from "../app/orientation.ts";
import { phone } from "../app/phone.ts";
import { runCancellable } from "../ui/lazy-view.ts";
import { ShowPic } from "../ui/pic-viewer.ts";
import { opensInPage } from "./mime-types.ts";

/** `type` is the MIME type. */
export type AttachmentRow = [id: string, name: string, type: string];

const audioTypes = ["audio/mpeg", "audio/x-wav", "audio/x-ms-wma", "audio/mp3"];
export const isAudio = (type: string): boolean => audioTypes.includes(type);

/** Returns the name of the downloaded file on the phone: the id with the file's extension. */
export function fileNameOnPhone(id: string, name: string): string {
  const end = name.lastIndexOf(".");
  return end < 0 ? id : id + name.slice(end);
}

const addressInBrowser = (id: string, type: string): string => attachmentUrl(id) + (opensInPage(type) ? "" : "&dl=yes");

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
  const file = { url, type: stAttType, attId: stAttId, fileName: fileNameOnPhone(stAttId, fileName) };
  const device = phone();
  if (stAttType.startsWith("image/")) ShowPic(url, picture);
  else if (device) void runCancellable((isLatest) => device.viewFile(file, isLatest));
  else window.open(addressInBrowser(stAttId, stAttType), "_blank", "noopener");
}

/** Opens an attachment of a discussion. While a picture is open, the screen can rotate. */
export function fnDiscussShowAtt(stAttType: string, stAttId: string, fileName: string): void {
  // if the screen could already rotate, as for notices, don't lock it afterwards
  const rotation = isOrientationFree() ? {} : { fnPicShowCb: UnLockOrientation, fnPicHideCb: LockOrientationP };
  setTimeout(() => ShowAttDetail({ stAttType, stAttId, fileName, ...rotation }));
}
