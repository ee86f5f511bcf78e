/** Fields of the advanced query for attendance days. */
import { lpk } from "#client";
import {
  choiceEditor,
  dateEditor,
  dateTimeEditor,
  departmentEditor,
  offerQueryFields,
  queryFields,
  siteEditor,
  titlesEditor,
  userEditor,
  type ValueEditor,
} from "#forms";
import { GetMinutes, timesOfDay } from "#records";
import type { CAttendantLogMgr } from "./days.ts";
import { attendanceModel } from "./managers.ts";
import { stateLetters, TranslateStates } from "./states.ts";

/** Offers all half hours from "00:00" to `last`. */
const timesUpTo = (last: string): ValueEditor =>
  choiceEditor(() => {
    const times = [...timesOfDay(24, 30), "24:00"];
    return times.slice(0, times.indexOf(last) + 1).map((time) => [time]);
  });
const timeOfDay = { operators: "comparison", editor: timesUpTo("24:00"), send: inMinutes } as const;
const duration = { ...timeOfDay, editor: timesUpTo("12:00") };

function inMinutes(time: string): readonly [number] {
  return [GetMinutes(time)];
}

/** The states as nodes for the tree view of desktop pages. */
function GetAttendantLogState({ bAddAny = true } = {}) {
  const nodes = [...stateLetters].map((id): { text: string; id: string | number } => ({
    text: TranslateStates(id),
    id,
  }));
  if (bAddAny) nodes.push({ text: lpk("<Any>"), id: -1 });
  return nodes.map((node) => ({ ...node, leaf: true, checked: false }));
}

/** The server's operator for regular expressions: "[EA]" finds days with one of the two states. */
const matchesPattern = 7;
const stateEditor: ValueEditor = () => ({
  m_stValueEditorType: "combotree",
  m_gComboTreeNode: GetAttendantLogState({ bAddAny: false }),
  fnTranslate: (letters: string) => TranslateStates(letters),
});

const fields = queryFields("hr_am.query.attrec.list", [
  { id: 0, title: 0, operators: "equality" },
  { id: 4, title: 4, operators: "comparison", editor: dateEditor },
  { id: 5, title: 5, operators: "include", editor: stateEditor, send: (letters) => [`[${letters}]`, matchesPattern] },
  { id: 6, title: 6, operators: "equality", editor: titlesEditor("hr_am.user.as.attype_list", [0, 1, 2, 3]) },
  { id: 3, title: 3, operators: "equality", editor: userEditor },
  { id: 12, title: 12, operators: "membership", editor: departmentEditor },
  { id: 13, title: 13, operators: "membership", editor: siteEditor },
  { id: 8, title: 8, ...timeOfDay },
  { id: 9, title: 9, ...timeOfDay },
  { id: 10, title: 10, ...duration },
  { id: 11, title: 11, ...duration },
  { id: 7, title: 7, operators: "equality", editor: userEditor },
  { id: 2, title: 2, operators: "comparison", editor: dateTimeEditor },
  { id: 15, title: 15, ...timeOfDay },
  { id: 16, title: 16, ...timeOfDay },
  {
    id: 17,
    title: 17,
    operators: "equality",
    editor: choiceEditor(() => attendanceModel().GetSchdRuleMgr().GetComboInfo(true)),
  },
]);

export function offerDayFields(days: CAttendantLogMgr): void {
  offerQueryFields(days, fields);
  Object.assign(days, { GetAttendantLogState });
}
