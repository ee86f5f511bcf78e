/** The fields of the lists' filter form, with their choices. */
import { hooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { labelBeforeValue } from "../../ui/label.ts";
import type { ListName, Query, RequestList } from "./request-lists.ts";

interface Choice {
  value: number;
  text: string;
}
export interface FilterField {
  name: keyof Query;
  label: string;
  choices: Choice[];
}

const asChoices = (rows: readonly (readonly [unknown, string])[]): Choice[] =>
  rows.map(([value, text]) => ({ value: Number(value), text }));
const listTexts = (key: string, values: number[]): Choice[] =>
  values.map((value, index) => ({ value, text: lpk(key, null, index) }));

export function filterFields(list: ListName): FilterField[] {
  const types = hooks.GetWft().map(([text, value]) => [value, String(text)] as const);
  const all: FilterField[] = [
    { name: "nWfType", label: lpk("Type:"), choices: asChoices([...types, [0, lpk("<Any>")]]) },
    { name: "nWfScheme", label: lpk("Scheme:"), choices: asChoices(models().GetWFSMgr().GetWfsComboInfo(true)) },
  ];
  if (list === "approvals") {
    return [...all, { name: "nState", label: lpk("State:"), choices: listTexts("list.wfe.apv_state", [0, 1]) }];
  }
  return [
    ...all,
    { name: "nState", label: lpk("State:"), choices: asChoices(models().GetWorkFlowMgr().GetWorkFlowState()) },
    { name: "nExportFor", label: lpk("Category:"), choices: listTexts("list.wfe.categories", [0, 4]) },
  ];
}

export const chosenText = ({ name, choices }: FilterField, query: Query): string =>
  choices.find(({ value }) => value === query[name])?.text ?? "";

/** "State: Submitted" for each field with a value. */
export const activeFilterTexts = ({ name, filter }: RequestList): string[] =>
  filterFields(name).flatMap((field) => {
    const text = chosenText(field, filter.query);
    return text && text !== lpk("<Any>") ? [labelBeforeValue(field.label) + text] : [];
  });
