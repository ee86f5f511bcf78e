/** Picks an earlier request; what was newly picked is cited by the next save. */
import { showFailure } from "../../app/boxes.ts";
import { models } from "../../app/models.ts";
import type { FieldType, Label, Options, Picker, PrecursorQuery } from "./field.ts";
import type { FormField } from "./form-field.ts";
import type { FieldInput } from "./form-input.ts";
import { isNone, requests } from "./paged-lists.ts";
import { paged } from "./paged-picker.ts";

/** At every save or at none; without it, once after it was chosen. */
export type LinkMode = "always" | "never" | undefined;

export interface RequestPicker extends Picker<PrecursorQuery> {
  readonly link: LinkMode;
  /** Chosen by the user or preset, and not yet linked on the server. */
  bNeedSetRefBy: boolean;
  /** What this request was made from: it is cited along with the choice, also when there is none. */
  renewed: string;
}

export function requestPickerType(
  label: Label,
  query: Partial<PrecursorQuery>,
  { link, ...o }: Options<string> & { link?: LinkMode },
): FieldType<Picker<PrecursorQuery>> {
  const start = () => (o.none === false ? "" : "0");
  const kind = paged(label, requests, { nExportFor: 0, nRefBy: 0, ...query }, { none: true, start, ...o }, "request");
  return {
    write: kind.write,
    create(place) {
      const picker = Object.assign(kind.create(place), { link, bNeedSetRefBy: false, renewed: "" });
      // a stored one is final
      if (!place.isBlank) picker.preset(picker.value);
      return withLinking(picker);
    },
  };
}

function withLinking(picker: RequestPicker): RequestPicker {
  const { input, preset, saveInput, restoreInput } = picker as RequestPicker &
    Pick<FormField<string>, "saveInput" | "restoreInput">;
  return Object.assign(picker, {
    saveInput() {
      const { bNeedSetRefBy: isDue, readOnly: isFixed, renewed } = picker;
      return { ...saveInput.call(picker), isDue, isFixed, renewed };
    },
    restoreInput(kept: FieldInput) {
      if (kept.isFixed) preset(String(kept.value));
      restoreInput.call(picker, kept);
      Object.assign(picker, { bNeedSetRefBy: kept.isDue === true, renewed: kept.renewed ?? "" });
    },
    input(value: string, text?: string) {
      picker.bNeedSetRefBy = !isNone(value);
      input.call(picker, value, text);
    },
    preset(id: string, renewed = "") {
      preset(id);
      if (!isNone(id)) picker.bNeedSetRefBy = true;
      if (renewed !== "") picker.renewed = renewed;
    },
  });
}

const plainId = ({ value }: RequestPicker): string => value.replaceAll("-", "");

/** The requests that the next save links, each once. */
export function requestsToLink(pickers: readonly RequestPicker[]): string[] {
  const isDue = ({ link, value, bNeedSetRefBy }: RequestPicker) =>
    (link === "always" || (link !== "never" && bNeedSetRefBy)) && !isNone(value);
  const due = pickers.flatMap((picker) => [picker.renewed, isDue(picker) ? plainId(picker) : ""]);
  return [...new Set(due.filter(Boolean))];
}

/** Links the picked requests to the one being saved; false when the server refused. */
export async function linkRequests(pickers: readonly RequestPicker[], requestId: string): Promise<boolean> {
  for (const stCited of requestsToLink(pickers)) {
    const answer = await models().GetWorkFlowMgr().SetRefBy({ stCited, stRefBy: requestId });
    if (!answer.bOk) {
      showFailure("err.wfe.reset", answer);
      return false;
    }
    for (const picker of pickers) {
      if (plainId(picker) === stCited) picker.bNeedSetRefBy = false;
      if (picker.renewed === stCited) picker.renewed = "";
    }
  }
  return true;
}
