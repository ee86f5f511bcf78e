/** Fields of the advanced query for attendance days. */
import { lpk } from "#client";
import {
  choiceEditor,
  dateEditor,
  dateTimeEditor,
  defineQueryFields,
  departmentChoiceEditor,
  offerQueryFields,
  siteChoiceEditor,
  titleChoiceEditor,
  userChoiceEditor,
  type ValueEditor,
} from "#forms";
import { GetMinutes, timesOfDay } from "#records";
import type { CAttendantLogMgr } from "./days.ts";
import { attendanceModel } from "./managers.ts";
import { allStateLetters, formatStates } from "./states.ts";

/** Offers all half hours from "00:00" to `lastTime`. */
const makeTimeEditor = (lastTime: string): ValueEditor =>
  choiceEditor(() => {
    const offeredTimes = [...timesOfDay(24, 30), "24:00"];
    // The + 1 keeps `lastTime` itself in the list. A time that isn't offered has the index -1,
    // which would leave no choices at all.
    return offeredTimes.slice(0, offeredTimes.indexOf(lastTime) + 1).map((time) => [time]);
  });
/**
 * `toMinutesForQuery` can be used above its definition because function declarations are hoisted;
 * as a `const` arrow function it would fail when the module loads.
 */
const timeOfDayFieldOptions = {
  operators: "comparison",
  editor: makeTimeEditor("24:00"),
  send: toMinutesForQuery,
} as const;
/**
 * The editor must come after the spread, or the one that ends at "24:00" would win.
 */
const durationFieldOptions = { ...timeOfDayFieldOptions, editor: makeTimeEditor("12:00") };

/**
 * "01:30" is sent as [90]. The tuple has no second element, unlike that of the state field, which
 * adds an operator.
 */
function toMinutesForQuery(time: string): readonly [minutes: number] {
  return [GetMinutes(time)];
}

/** Returns all states that a day can have, as nodes for the tree view of desktop pages. */
function makeDayStateNodes({ bAddAny = true } = {}) {
  // The spread makes a new array, so the push below can't change the shared `allStateLetters`. The
  // wider type of `id` lets the number -1 stand beside the letters.
  const stateNodes = [...allStateLetters].map((id): { text: string; id: string | number } => ({
    text: formatStates(id),
    id,
  }));
  // The state editor leaves this entry out because its ids end up between the brackets of a
  // regular expression, where "-1" would mean the characters "-" and "1".
  if (bAddAny) stateNodes.push({ text: lpk("<Any>"), id: -1 });
  return stateNodes.map((node) => ({ ...node, leaf: true, checked: false }));
}

/** The server's operator for regular expressions: "[EA]" finds days with one of the two states. */
const regularExpressionOperator = 7;
/**
 * As a function, this builds new nodes on every call, so one editor's checked marks don't show up
 * in another.
 */
const stateEditor: ValueEditor = () => ({
  m_stValueEditorType: "combotree",
  m_gComboTreeNode: makeDayStateNodes({ bAddAny: false }),
  fnTranslate: (letters: string) => formatStates(letters),
});

const dayQueryFields = defineQueryFields("hr_am.query.attrec.list", [
  { id: 0, title: 0, operators: "equality" },
  { id: 4, title: 4, operators: "comparison", editor: dateEditor },
  {
    id: 5,
    title: 5,
    operators: "include",
    editor: stateEditor,
    // The letters come as one string, and the brackets turn it into a set of alternatives. The
    // second element sends the operator that makes the server read it so.
    send: (letters) => [`[${letters}]`, regularExpressionOperator],
  },
  { id: 6, title: 6, operators: "equality", editor: titleChoiceEditor("hr_am.user.as.attype_list", [0, 1, 2, 3]) },
  { id: 3, title: 3, operators: "equality", editor: userChoiceEditor },
  { id: 12, title: 12, operators: "membership", editor: departmentChoiceEditor },
  { id: 13, title: 13, operators: "membership", editor: siteChoiceEditor },
  { id: 8, title: 8, ...timeOfDayFieldOptions },
  { id: 9, title: 9, ...timeOfDayFieldOptions },
  { id: 10, title: 10, ...durationFieldOptions },
  { id: 11, title: 11, ...durationFieldOptions },
  { id: 7, title: 7, operators: "equality", editor: userChoiceEditor },
  { id: 2, title: 2, operators: "comparison", editor: dateTimeEditor },
  { id: 15, title: 15, ...timeOfDayFieldOptions },
  { id: 16, title: 16, ...timeOfDayFieldOptions },
  {
    id: 17,
    title: 17,
    operators: "equality",
    editor: choiceEditor(() => attendanceModel().getScheduleRuleMgr().listScheduleRuleChoices(true)),
  },
]);

export function setDayQueryFields(dayMgr: CAttendantLogMgr): void {
  offerQueryFields(dayMgr, dayQueryFields);
  // Called without an argument, this method includes "<Any>", unlike the state editor.
  Object.assign(dayMgr, { GetAttendantLogState: makeDayStateNodes });
}
