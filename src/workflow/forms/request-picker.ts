/** Picks an earlier request; what was newly picked is cited by the next save. */
import { showFailure } from "../../app/boxes.ts";
import { models } from "../../app/models.ts";
import type { Kind, Label, Options, Picker, PrecursorQuery } from "./field.ts";
import type { FormField } from "./form-field.ts";
import type { FieldInput } from "./form-input.ts";
import { isNone, requests } from "./paged-lists.ts";
import { paged } from "./paged-picker.ts";

/** At every save or at none; without it, once after it was chosen. */
export type Citing = "always" | "never" | undefined;

export interface RequestPicker extends Picker<PrecursorQuery> {
  readonly cite: Citing;
  /** Chosen by the user or preset, and not yet linked on the server. */
  bNeedSetRefBy: boolean;
  /** What this request was made from: it is cited along with the choice, also when there is none. */
  renewed: string;
}

export function pickerKind(
  label: Label,
  query: Partial<PrecursorQuery>,
  { cite, ...o }: Options<string> & { cite?: Citing },
): Kind<Picker<PrecursorQuery>> {
  const start = () => (o.none === false ? "" : "0");
  const kind = paged(label, requests, { nExportFor: 0, nRefBy: 0, ...query }, { none: true, start, ...o }, "request");
  return {
    write: kind.write,
    create(place) {
      const picker = Object.assign(kind.create(place), { cite, bNeedSetRefBy: false, renewed: "" });
      // a stored one is final
      if (!place.isBlank) picker.preset(picker.value);
      return citing(picker);
    },
  };
}

function citing(picker: RequestPicker): RequestPicker {
  const { input, preset, keep, bringBack } = picker as RequestPicker & Pick<FormField<string>, "keep" | "bringBack">;
  return Object.assign(picker, {
    keep() {
      const { bNeedSetRefBy: isDue, readOnly: isFixed, renewed } = picker;
      return { ...keep.call(picker), isDue, isFixed, renewed };
    },
    bringBack(kept: FieldInput) {
      if (kept.isFixed) preset(String(kept.value));
      bringBack.call(picker, kept);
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
export function dueCitations(pickers: readonly RequestPicker[]): string[] {
  const isDue = ({ cite, value, bNeedSetRefBy }: RequestPicker) =>
    (cite === "always" || (cite !== "never" && bNeedSetRefBy)) && !isNone(value);
  const due = pickers.flatMap((picker) => [picker.renewed, isDue(picker) ? plainId(picker) : ""]);
  return [...new Set(due.filter(Boolean))];
}

/** Links the picked requests to the one being saved; false when the server refused. */
export async function citeRequests(pickers: readonly RequestPicker[], requestId: string): Promise<boolean> {
  for (const stCited of dueCitations(pickers)) {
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
