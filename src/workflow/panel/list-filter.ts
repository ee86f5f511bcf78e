/** The fields of the lists' filter form, with their choices. */
import { moduleHooks } from "../../app/hook-registry.ts";
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { addSpaceAfterLabel } from "../../ui/label.ts";
import type { RequestFilter, RequestList, RequestListName } from "./request-lists.ts";

interface FilterChoice {
  value: number;
  text: string;
}
export interface FilterField {
  name: keyof RequestFilter;
  label: string;
  choices: FilterChoice[];
}

/**
 * Ids may arrive as strings, so they become numbers here: chosenTextOf compares with ===, and "4"
 * would never match 4.
 */
const toChoices = (rows: readonly (readonly [unknown, string])[]): FilterChoice[] =>
  rows.map(([value, text]) => ({ value: Number(value), text }));
/**
 * lpk gets the position of the value, not the value itself: in [0, 4] the value 4 asks for text 1.
 */
const makeTextChoices = (key: string, values: number[]): FilterChoice[] =>
  values.map((value, index) => ({ value, text: lpk(key, null, index) }));

export function makeFilterFields(list: RequestListName): FilterField[] {
  // The hooks list a type as name and id, while toChoices expects the id first, so each pair is
  // turned round.
  const typeIdsAndNames = moduleHooks.listRequestTypes().map(([text, value]) => [value, String(text)] as const);
  const commonFields: FilterField[] = [
    { name: "nWfType", label: lpk("Type:"), choices: toChoices([...typeIdsAndNames, [0, lpk("<Any>")]]) },
    { name: "nWfScheme", label: lpk("Scheme:"), choices: toChoices(models().GetWFSMgr().listSchemeIdsAndNames(true)) },
  ];
  // Approvals have their own two states and no category, so they end here.
  if (list === "approvals") {
    return [
      ...commonFields,
      { name: "nState", label: lpk("State:"), choices: makeTextChoices("list.wfe.apv_state", [0, 1]) },
    ];
  }
  return [
    ...commonFields,
    { name: "nState", label: lpk("State:"), choices: toChoices(models().GetWorkFlowMgr().listStateChoices()) },
    { name: "nExportFor", label: lpk("Category:"), choices: makeTextChoices("list.wfe.categories", [0, 4]) },
  ];
}

/**
 * Gives "" when the query has no value for the field or one that is not among its choices.
 */
export const chosenTextOf = ({ name, choices }: FilterField, query: RequestFilter): string =>
  choices.find(({ value }) => value === query[name])?.text ?? "";

/** "State: Submitted" for each field with a value. */
export const describeActiveFilter = ({ name, filter }: RequestList): string[] =>
  makeFilterFields(name).flatMap((field) => {
    // The text decides, not the value: <Any> has the value 0 for types, but 0 is a real choice
    // among the states of approvals.
    const text = chosenTextOf(field, filter.query);
    return text && text !== lpk("<Any>") ? [addSpaceAfterLabel(field.label) + text] : [];
  });
