/** `TOLM` and `TOOLS`: the library and the helpers that pages of others call by name. */
import { GetXhrQueryString } from "../../app/address.ts";
import * as boxes from "../../app/boxes.ts";
import * as cookies from "../../app/page.ts";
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
import { GetCurrentAccuracyPosition } from "../../device/position.ts";
import { CDiscuss } from "../../discussion/discuss.ts";
import { MarkDownMakeHtml } from "../../discussion/markdown.ts";
import { ShowAttDetail } from "../../discussion/show-attachment.ts";
import * as textEdit from "../../discussion/text-edit.ts";
import { TransRevOperator } from "../../model/setting-table.ts";
import { AddServerUrlPrefixForDomEl, OpenWindow } from "../../ui/links.ts";
import { CLoadMask } from "../../ui/load-mask.ts";
import { CPageNav } from "../../ui/page-nav.ts";
import { CPicViewer, ShowPic } from "../../ui/pic-viewer.ts";
import { PlaySound } from "../../ui/sound.ts";
import type { SuggestSelectField } from "../../ui/suggest-select.ts";
import * as sentElsewhere from "./blocking-requests.ts";
import * as moreDates from "./dates.ts";
import * as dragDrop from "./drag-drop.ts";
import * as localData from "./local-data.ts";
import * as moreMaps from "./maps.ts";
import * as moreNumbers from "./numbers.ts";
import * as pageElements from "./page-elements.ts";
import * as pageFiles from "./page-files.ts";
import { CPageTip } from "./page-tip.ts";
import { ShowNotification } from "./phone-notification.ts";
import { forPickers } from "./picker-dates.ts";
import * as pictures from "./pictures.ts";
import * as pointerHooks from "./pointer-hooks.ts";
import { StartRecording } from "./queue-steps.ts";
import { SlidingPagingStruct } from "./sliding-paging.ts";
import { GetXhrByTqTask } from "./task-queue.ts";
import * as moreTextEdit from "./text-boxes.ts";
import * as moreTexts from "./texts.ts";
import { CFileUpload } from "./uploads.ts";

const { RetriveHeaderVarible, Swap16, Swap32, ...otherTexts } = moreTexts;
const { HexSha1, BlobSha1, Sha1UnitTest_, HexHmacSha1, BlobHmacSha1 } = sha1;

/** Known in several places. */
const page = { ...cookies, ...pointerHooks };

export const TOLM = {
  CConfig,
  CTaskQueue,
  CApiNexus,
  CKeywordTree,
  CLangPack,
  CSV,
  STR: { ...library, ...page, RetriveHeaderVarible, Swap16, Swap32 },
  MOB: { ...page, ...dragDrop },
  EVT: page,
  IO: pageFiles,
  PLAT: {
    Swap16,
    Swap32,
    SetScaledBackground: pictures.SetScaledBackground,
    HasLongPollingSupport: () => true,
    HookHostAppEnv() {},
  },
  CRYPTO: { HASH: { HexSha1, BlobSha1, Sha1UnitTest_ }, MAC: { HexHmacSha1, BlobHmacSha1 } },
  HasNS: (name: unknown): boolean => typeof name === "string" && Object.hasOwn(globalThis, name),
  stRootOfLibtolm: "libtolm",
};

/** A text that the list lacks becomes an entry of its own; a number is an entry's place in the language pack. */
function SetCmbValueByLpkIndexOrString(field: SuggestSelectField, value: string | number): void {
  const isKnown = field.rows.some((row) => String(field.valueOf(row)) === value);
  if (typeof value === "string" && value !== "" && !isKnown) field.setData([...field.rows, [value, value, value]]);
  field.setValue(value);
}

function RemoveSegBtnPressedCls(buttons: Iterable<Element>): void {
  for (const button of buttons) button.ariaPressed = "false";
}

/** Operations on text boxes do nothing when they get none; two have an answer to that. */
const forTextBoxes = {
  ...Object.fromEntries(
    Object.entries({ ...textEdit, ...moreTextEdit }).map(([name, run]) => [
      name,
      (first?: { txt?: unknown } | Element, ...rest: unknown[]) =>
        first instanceof Element || first?.txt ? (run as (...all: unknown[]) => unknown)(first, ...rest) : undefined,
    ]),
  ),
  GetStyle: moreTextEdit.GetStyle,
  IsInLineHead: textEdit.IsInLineHead,
};

const { ShowError, ShowInfo, Confirm, ...otherBoxes } = boxes;

export const TOOLS = {
  ...dates,
  ...moreDates,
  ...forPickers,
  ...numbers,
  ...moreNumbers,
  ...text,
  ...otherTexts,
  ReadLocalData: localData.ReadLocalData,
  SaveLocalData: localData.SaveLocalData,
  GetCookie: localData.GetCookie,
  SetCookie: localData.SetCookie,
  ShowNotification,
  StartRecording,
  ...maps,
  ...moreMaps,
  CalcDistanceOnMap: coordinates.CalcDistanceOnMap,
  GPS: { ...coordinates, GetCurrentAccuracyPosition },
  ...pictures,
  ...pageElements,
  AddServerUrlPrefixForDomEl,
  OpenWindow,
  ...otherBoxes,
  ...sentElsewhere,
  LoadCss(addresses: string[]) {
    for (const address of addresses) pageFiles.LoadCss(address);
  },
  LoadJs(addresses: string[]) {
    for (const address of addresses) pageFiles.LoadJsFromOtherSite(address);
  },
  LoadPlgHelpLpkInfo: pageFiles.LoadPlgHelpLpkInfo,
  LoadFile: pageFiles.LoadFile,
  GetXhrQueryString,
  GetXhrByTqTask,
  SortTable: library.SortTable,
  CONSTANT: { TYPE: { STRING: 1, DWORD: 4, QWORD: 5, DOUBLE: 7, BOOL: 8, SUBKEY: 101 } },
  EXT: {
    MSG: { ShowError, ShowInfo, Confirm },
    SetPopWindowZIndex() {},
    SetCmbValueByLpkIndexOrString,
    RemoveSegBtnPressedCls,
  },
  TransRevOperator,
  TEXT: forTextBoxes,
  TextAreaAutoHeight: textEdit.TextAreaAutoHeight,
  RegistTextAreaAutoHeight: moreTextEdit.RegistTextAreaAutoHeight,
  UI: { CPageTip },
  CDiscuss,
  CFileUpload,
  CLoadMask,
  CPageNav,
  CPicViewer,
  MarkDownMakeHtml,
  PlaySound,
  ShowAttDetail,
  ShowPic,
  SlidingPagingStruct,
};
