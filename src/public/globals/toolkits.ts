/** The globals `TOLM` and `TOOLS`: libraries for third-party code. */
import { makeCacheBustingQuery } from "../../app/address.ts";
import * as boxes from "../../app/boxes.ts";
import * as cookies from "../../app/page.ts";
import { openAttachment } from "../../attachments/show-attachment.ts";
import { CApiNexus } from "../../core/api-nexus.ts";
import { CConfig } from "../../core/config.ts";
import { CSV } from "../../core/csv.ts";
import * as dates from "../../core/date-time.ts";
import { CKeywordTree } from "../../core/keyword-tree.ts";
import { CLangPack } from "../../core/lang-pack.ts";
import * as library from "../../core/library.ts";
import * as numbers from "../../core/numbers.ts";
import * as sha1 from "../../core/sha1.ts";
import { CTaskQueue } from "../../core/task-queue.ts";
import * as text from "../../core/text.ts";
import * as coordinates from "../../device/coordinates.ts";
import * as maps from "../../device/map/map.ts";
import { measurePosition } from "../../device/position.ts";
import { CDiscuss } from "../../discussion/discuss.ts";
import { revisionAuthorNameOf } from "../../model/setting-table.ts";
import { OpenWindow } from "../../ui/links.ts";
import { CLoadMask } from "../../ui/load-mask.ts";
import { MarkDownMakeHtml } from "../../ui/markdown.ts";
import { CPageNav } from "../../ui/page-nav.ts";
import { CPicViewer, ShowPic } from "../../ui/pic-viewer.ts";
import { PlaySound } from "../../ui/sound.ts";
import type { SuggestSelectField } from "../../ui/suggest-select.ts";
import { letTextAreaGrow } from "../../ui/text-edit.ts";
import * as blockingRequests from "./blocking-requests.ts";
import * as moreDates from "./dates.ts";
import { desktopWindowFunctions } from "./desktop-windows.ts";
import { doNothing } from "./do-nothing.ts";
import * as dragDrop from "./drag-drop.ts";
import * as localData from "./local-data.ts";
import * as moreMaps from "./maps.ts";
import * as moreNumbers from "./numbers.ts";
import * as pageElements from "./page-elements.ts";
import * as pageFiles from "./page-files.ts";
import { CPageTip } from "./page-tip.ts";
import { ShowNotification } from "./phone-notification.ts";
import { pickerDateFunctions } from "./picker-dates.ts";
import * as pictures from "./pictures.ts";
import * as pointerHooks from "./pointer-hooks.ts";
import { StartRecording } from "./queue-steps.ts";
import { SlidingPagingStruct } from "./sliding-paging.ts";
import { GetXhrByTqTask } from "./task-queue.ts";
import { RegistTextAreaAutoHeight, TEXT } from "./text-boxes.ts";
import * as moreTexts from "./texts.ts";
import { CFileUpload } from "./uploads.ts";

const { RetriveHeaderVarible, Swap16, Swap32, ...otherTextFunctions } = moreTexts;
const { HexSha1, sha1AsBinaryString, Sha1UnitTest_, HexHmacSha1, hmacSha1AsBinaryString } = sha1;

/** Third-party code finds these functions in `STR`, `MOB` and `EVT`. */
const cookieAndPointerFunctions = { ...cookies, ...pointerHooks };

export const TOLM = {
  CConfig,
  CTaskQueue,
  CApiNexus,
  CKeywordTree,
  CLangPack,
  CSV,
  STR: {
    ...library,
    CompileRule: library.makePatternTest,
    ...cookieAndPointerFunctions,
    RetriveHeaderVarible,
    Swap16,
    Swap32,
  },
  MOB: { ...cookieAndPointerFunctions, ...dragDrop },
  EVT: cookieAndPointerFunctions,
  IO: pageFiles,
  PLAT: {
    Swap16,
    Swap32,
    SetScaledBackground: pictures.SetScaledBackground,
    HasLongPollingSupport: () => true,
    HookHostAppEnv: doNothing,
  },
  CRYPTO: {
    HASH: { HexSha1, BlobSha1: sha1AsBinaryString, Sha1UnitTest_ },
    MAC: { HexHmacSha1, BlobHmacSha1: hmacSha1AsBinaryString },
  },
  HasNS: (name: unknown): boolean => typeof name === "string" && Object.hasOwn(globalThis, name),
  stRootOfLibtolm: "libtolm",
};

/** Adds a string to the field's choices if it isn't one of them. A number is an index in the language pack. */
function SetCmbValueByLpkIndexOrString(field: SuggestSelectField, value: string | number): void {
  const hasChoice = field.rows.some((row) => String(field.valueOf(row)) === value);
  if (typeof value === "string" && value !== "" && !hasChoice)
    field.setChoiceRows([...field.rows, [value, value, value]]);
  field.setValue(value);
}

function RemoveSegBtnPressedCls(buttons: Iterable<Element>): void {
  for (const button of buttons) button.ariaPressed = "false";
}

const { ShowError, ShowInfo, Confirm, ...otherBoxFunctions } = boxes;

/** Functions that our own code calls have clearer names there. This object has them under their old names, too. */
export const TOOLS = {
  ...dates,
  GetUTCSecond: dates.dayToMicroseconds,
  GetUTCSecondByDateTime: dates.dateTimeToMicroseconds,
  NOT_VALID_Number: dates.unsetTime,
  nOneDayMs: dates.oneDayMicroseconds,
  ReadTime: dates.formatStoredTime,
  ...moreDates,
  ...pickerDateFunctions,
  ...numbers,
  AssignLength: numbers.padWithZeros,
  ToFixed: numbers.roundDecimals,
  ...moreNumbers,
  ...text,
  FormatColumnQTip: text.addTooltip,
  HtmlDecode: text.markupToPlainText,
  MarkGridColumnBg: text.colourText,
  OmitStr: text.truncateText,
  ...otherTextFunctions,
  ReadLocalData: localData.ReadLocalData,
  SaveLocalData: localData.SaveLocalData,
  GetCookie: localData.GetCookie,
  SetCookie: localData.SetCookie,
  ShowNotification,
  StartRecording,
  ...maps,
  ...moreMaps,
  CalcDistanceOnMap: coordinates.CalcDistanceOnMap,
  GPS: { ...coordinates, GetCurrentAccuracyPosition: measurePosition },
  ...pictures,
  ...pageElements,
  ...desktopWindowFunctions,
  OpenWindow,
  ...otherBoxFunctions,
  ShowAppDownloadTips: boxes.offerAppDownload,
  MakeSureNeedSaveConfirm: boxes.askToSaveChanges,
  ...blockingRequests,
  LoadCss(addresses: string[]) {
    for (const address of addresses) pageFiles.LoadCss(address);
  },
  LoadJs(addresses: string[]) {
    for (const address of addresses) pageFiles.LoadJsFromOtherSite(address);
  },
  LoadPlgHelpLpkInfo: pageFiles.LoadPlgHelpLpkInfo,
  LoadFile: pageFiles.LoadFile,
  GetXhrQueryString: makeCacheBustingQuery,
  GetXhrByTqTask,
  SortTable: library.SortTable,
  CONSTANT: { TYPE: { STRING: 1, DWORD: 4, QWORD: 5, DOUBLE: 7, BOOL: 8, SUBKEY: 101 } },
  EXT: {
    MSG: { ShowError, ShowInfo, Confirm },
    SetPopWindowZIndex: doNothing, // this client stacks its windows itself
    SetCmbValueByLpkIndexOrString,
    RemoveSegBtnPressedCls,
  },
  TransRevOperator: revisionAuthorNameOf,
  TEXT,
  TextAreaAutoHeight: letTextAreaGrow,
  RegistTextAreaAutoHeight,
  UI: { CPageTip },
  CDiscuss,
  CFileUpload,
  CLoadMask,
  CPageNav,
  CPicViewer,
  MarkDownMakeHtml,
  PlaySound,
  ShowAttDetail: openAttachment,
  ShowPic,
  SlidingPagingStruct,
};
