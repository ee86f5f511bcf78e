/** A field that refers to another request. The next save links the two on the server. */
import { showFailure } from "../../app/boxes.ts";
import { models } from "../../app/models.ts";
import type { CWorkFlow } from "../model/workflow.ts";
import type { FieldOptions, FieldType, Label, Picker, PrecursorQuery } from "./field.ts";
import type { FormField } from "./form-field.ts";
import type { FieldInput } from "./form-input.ts";
import { earlierRequestList, isNoneId } from "./paged-lists.ts";
import { pagedPicker } from "./paged-picker.ts";

/** When the chosen request is linked to the one that is being saved. */
export type RequestLinkTime =
  | "always" // at each save
  | "never"
  | undefined; // at the next save after it was chosen

export interface RequestPicker extends Picker<PrecursorQuery> {
  readonly link: RequestLinkTime;
  /** The choice isn't linked on the server yet. */
  bNeedSetRefBy: boolean;
  /** The rejected request that this one replaces. It is linked at the next save, also if nothing is chosen. */
  renewed: string;
}

export function makeRequestPickerType(
  label: Label,
  query: Partial<PrecursorQuery>,
  { link, ...options }: FieldOptions<string> & { link?: RequestLinkTime },
): FieldType<Picker<PrecursorQuery>> {
  const getInitialId = () => (options.none === false ? "" : "0");
  const pagedPickerType = pagedPicker(
    label,
    earlierRequestList,
    { nExportFor: 0, nRefBy: 0, ...query },
    { none: true, start: getInitialId, ...options },
    "request",
  );
  return {
    write: pagedPickerType.write,
    create(context) {
      const picker = Object.assign(pagedPickerType.create(context), { link, bNeedSetRefBy: false, renewed: "" });
      // a saved choice can't be changed
      if (!context.isBlank) picker.preset(picker.value);
      return addRequestLinking(picker);
    },
  };
}

function addRequestLinking(picker: RequestPicker): RequestPicker {
  const { input, preset, collectInput, restoreInput } = picker as RequestPicker &
    Pick<FormField<string>, "collectInput" | "restoreInput">;
  return Object.assign(picker, {
    collectInput() {
      const { bNeedSetRefBy: isDue, readOnly: isFixed, renewed } = picker;
      return { ...collectInput.call(picker), isDue, isFixed, renewed };
    },
    restoreInput(saved: FieldInput) {
      if (saved.isFixed) preset(String(saved.value));
      restoreInput.call(picker, saved);
      Object.assign(picker, { bNeedSetRefBy: saved.isDue === true, renewed: saved.renewed ?? "" });
    },
    input(value: string, text?: string) {
      picker.bNeedSetRefBy = !isNoneId(value);
      input.call(picker, value, text);
    },
    /** Chooses the request with this id. The user can't change the choice. */
    preset(id: string, renewed = "") {
      preset(id);
      if (!isNoneId(id)) picker.bNeedSetRefBy = true;
      if (renewed !== "") picker.renewed = renewed;
    },
  });
}

const idWithoutHyphensOf = ({ value }: RequestPicker): string => value.replaceAll("-", "");

/** The ids of the requests that the next save must link. */
export function findRequestsToLink(pickers: readonly RequestPicker[]): string[] {
  const mustBeLinked = ({ link, value, bNeedSetRefBy }: RequestPicker) =>
    (link === "always" || (link !== "never" && bNeedSetRefBy)) && !isNoneId(value);
  const idsToLink = pickers.flatMap((picker) => [
    picker.renewed,
    mustBeLinked(picker) ? idWithoutHyphensOf(picker) : "",
  ]);
  return [...new Set(idsToLink.filter(Boolean))];
}

const chosenIdsOf = (pickers: readonly RequestPicker[]): string[] =>
  pickers.filter(({ value }) => !isNoneId(value)).map(idWithoutHyphensOf);

/** Remembers the chosen requests. To be called for a saved form, and before these requests are linked. */
export function rememberLinks(pickers: readonly RequestPicker[], { linkedIds }: CWorkFlow): void {
  for (const id of chosenIdsOf(pickers.filter(({ link }) => link !== "never"))) linkedIds.add(id);
}

/** The ids of the requests that are linked to this one, but not chosen in any field any more. */
export function findRequestsToRelease(pickers: readonly RequestPicker[], { linkedIds }: CWorkFlow): string[] {
  const chosenIds = chosenIdsOf(pickers);
  return [...linkedIds].filter((id) => !chosenIds.includes(id));
}

/** Removes the links of requests that are no longer chosen, so that others can refer to them. Shows no errors. */
export async function releaseRequests(pickers: readonly RequestPicker[], request: CWorkFlow): Promise<void> {
  const requestMgr = models().GetWorkFlowMgr();
  for (const linkedId of findRequestsToRelease(pickers, request)) {
    const loadResult = await requestMgr.LoadEntityById(linkedId);
    // another request may refer to it by now
    const isStillLinked = loadResult.bOk && loadResult.value.stReferencedBy === request.stId;
    const result = isStillLinked ? await requestMgr.linkRequests({ stCited: linkedId, stRefBy: "0" }) : loadResult;
    if (result.bOk || result.isFinal) request.linkedIds.delete(linkedId);
  }
}

/** Links the chosen requests to the one that is being saved. Returns false if the server refuses; the error was shown. */
export async function linkRequests(pickers: readonly RequestPicker[], requestId: string): Promise<boolean> {
  for (const linkedId of findRequestsToLink(pickers)) {
    const result = await models().GetWorkFlowMgr().linkRequests({ stCited: linkedId, stRefBy: requestId });
    if (!result.bOk) {
      showFailure("err.wfe.reset", result);
      return false;
    }
    for (const picker of pickers) {
      if (idWithoutHyphensOf(picker) === linkedId) picker.bNeedSetRefBy = false;
      if (picker.renewed === linkedId) picker.renewed = "";
    }
  }
  return true;
}
