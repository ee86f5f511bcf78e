/** Picks an earlier request, from pages of the server's list; what was newly picked is cited by the next save. */
import { showFailure } from "../../app/boxes.ts";
import { models } from "../../app/models.ts";
import type { CConfig } from "../../core/config.ts";
import { FormatBigId } from "../../core/numbers.ts";
import type { Choice, Kind, Label, Options, Picker, Place, PrecursorQuery } from "./field.ts";
import { type FormField, fieldKind } from "./form-field.ts";

const pageSize = 30;
export type Citing = "always" | "never" | undefined;

export interface RequestPicker extends Picker<PrecursorQuery> {
  readonly cite: Citing;
  /** Chosen by the user or preset, and not yet linked on the server. */
  bNeedSetRefBy: boolean;
}

const isNone = (id: string): boolean => id === "" || id === "0";

export function pickerKind(
  label: Label,
  query: Partial<PrecursorQuery>,
  { cite, ...o }: Options<string> & { cite?: Citing },
): Kind<Picker<PrecursorQuery>> {
  const wire = {
    control: "request",
    read: (tree: CConfig, name: string) => {
      const id = tree.ReadQWord("", name);
      return isNone(id) ? "" : id;
    },
    write: (tree: CConfig, name: string, value: string) => tree.WriteQWord("", name, value.replaceAll("-", "") || "0"),
    show: (id: string) => FormatBigId(id),
    none: "0",
  };
  const kind = fieldKind(wire, label, { none: true, start: () => (o.none === false ? "" : "0"), ...o });
  return {
    write: kind.write as Kind<Picker<PrecursorQuery>>["write"],
    create: (place) =>
      extend(kind.create(place) as FormField<string>, { nExportFor: 0, nRefBy: 0, ...query }, cite, place),
  };
}

function extend(field: FormField<string>, query: PrecursorQuery, cite: Citing, place: Place): RequestPicker {
  let loaded: Choice<string>[] = [];
  let age = 0;
  const isStored = !place.isBlank && !isNone(field.value);
  if (isStored) field.readOnly = true;

  const picker = field as unknown as RequestPicker & { hasMore: boolean; query: PrecursorQuery; cite: Citing };
  const input = field.input.bind(field);
  return Object.assign(picker, {
    query,
    cite,
    hasMore: true,
    bNeedSetRefBy: false,
    input(value: string, text?: string) {
      picker.bNeedSetRefBy = !isNone(value);
      input(value, text);
    },
    async loadMore(): Promise<void> {
      const own = age;
      // a page that failed is asked for again
      const asked: PrecursorQuery = { ...query, nOffset: loaded.length, nLimit: pageSize };
      const answer = await models().GetWorkFlowMgr().RetriveList(asked);
      if (own !== age) return;
      if (!answer.bOk) {
        showFailure("err.wfe.load", answer);
        return;
      }
      const ids = (asked.ggmixResults ?? []).map((row) => String(row[1]));
      const known = new Set(loaded.map((one) => one.value));
      loaded = [...loaded, ...ids.filter((id) => !known.has(id)).map((id) => ({ value: id, text: FormatBigId(id) }))];
      field.choices = loaded;
      picker.hasMore = ids.length >= pageSize;
    },
    reload(change: Partial<PrecursorQuery>): void {
      age += 1;
      Object.assign(query, change);
      loaded = [];
      field.choices = [];
      picker.hasMore = true;
      if (!field.readOnly) field.value = field.none ?? "";
    },
    preset(id: string): void {
      if (isNone(id)) return;
      field.readOnly = true;
      field.choices = [{ value: id, text: FormatBigId(id) }];
      field.value = id;
      picker.bNeedSetRefBy = true;
    },
  });
}

/** Links the picked requests to the one being saved; false when the server refused. */
export async function citeRequests(pickers: readonly RequestPicker[], requestId: string): Promise<boolean> {
  for (const picker of pickers) {
    const isDue = picker.cite === "always" || (picker.cite !== "never" && picker.bNeedSetRefBy);
    if (!isDue || isNone(picker.value)) continue;
    const link = { stCited: picker.value.replaceAll("-", ""), stRefBy: requestId };
    const answer = await models().GetWorkFlowMgr().SetRefBy(link);
    if (!answer.bOk) {
      showFailure("err.wfe.reset", answer);
      return false;
    }
    picker.bNeedSetRefBy = false;
  }
  return true;
}
