/** Lessons on the practice server. */
import { BIT_MANAGE, BITS_WRITE, CConfig, dword, text } from "#records";
import {
  type Area,
  type Call,
  idIn,
  type Push,
  permissionBits,
  Refusal,
  requirePermission,
} from "../../../server/area.ts";
import type { Company } from "../../../server/company.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { type Todo, todosOf } from "../../../server/todos.ts";
import { values } from "../../../server/trees.ts";
import { CLesson, CPartLesson, lessonState } from "../lesson-records.ts";
import type { Evaluations } from "./evaluations.ts";

export const path = "/KVB/DAPI/HR/TRN/SVO/Lesson";
export const right = "#hr.trn.lesson.";
const feedbackTodo = 67344;

export const lessonList = (company: Company) =>
  new PracticeList(company, {
    path,
    row: CPartLesson,
    record: CLesson,
    right,
    restrictedParts: ["basic", ["partici", "Participants"], ["score", "Score"], ["cost", "Cost"]],
    filters: {
      nCourse: dword("Course"),
      nStatus: dword("Status"),
      nGeoSite: dword("GPos"),
      stDepartment: text("Dpt."),
    },
    // only planners see lessons in planning
    mayRead: (lesson, user) => !lesson.IsPlanning() || (permissionBits({ user }, right) & BITS_WRITE) !== 0,
    query: { 0: "nId", 3: "nStatus", 4: "nCourse", 6: "stDepartment", 7: "nGeoSite", 11: "nHours", 16: "nCreator" },
  });
export type Lessons = ReturnType<typeof lessonList>;

type State = (typeof lessonState)[keyof typeof lessonState];

export function requireState(lesson: CLesson, ...states: State[]): void {
  if (!states.some((state) => state === lesson.nStatus)) throw new Refusal("err.trn.lesson.state", "", 409);
}
export const participantOf = ({ gmixParticipants }: CLesson, user: number) =>
  gmixParticipants.find(([, id]) => id === user);

const { planning, registering, executing, evaluating, closed, canceled } = lessonState;
/** The calls that change a lesson's state, with the right that each of them requires. */
const stateChanges: Record<string, [from: State[], to: State, bits: number]> = {
  SwitchToEvaluate: [[registering, executing], evaluating, BITS_WRITE],
  Close: [[evaluating], closed, BIT_MANAGE],
  ReOpen: [[closed], evaluating, BIT_MANAGE],
  Cancel: [[planning, registering, executing], canceled, BITS_WRITE],
};

/** Adds a to-do for each participant who hasn't evaluated the lesson yet. */
export function addFeedbackTodos(
  company: Company,
  { nId, nCourse, gmixParticipants }: CLesson,
  push: Push,
  evaluations: ReadonlyMap<number, unknown> = new Map(),
  time = Date.now(),
): void {
  const content = { CourseID: nCourse, LessonID: BigInt(nId) };
  for (const [, owner] of gmixParticipants) {
    if (!evaluations.has(owner))
      todosOf(company).add({ owner, type: feedbackTodo, target: owner, time, content }, push);
  }
}

/** Removes the lesson's feedback to-dos, optionally only those of some people. */
export function removeFeedbackTodos({ company, push }: Call, lesson: string, isOwner = (_owner: number) => true): void {
  const isAboutLesson = (tree: CConfig) => tree.ReadQWord("", "LessonID") === lesson;
  const isOver = ({ owner, type, content }: Todo) => type === feedbackTodo && isOwner(owner) && isAboutLesson(content);
  todosOf(company).remove(isOver, push);
}

export function lessonCalls(lessons: Lessons, evaluations: Evaluations): Area {
  /** Replaces only the values that planners may change. */
  const edit = (lesson: CLesson, { body }: Call) => {
    const tree = lesson.write(new CConfig(), true);
    const sent = new CLesson(lesson.nId, body.ObtainSubkeyIfExist("Lesson")).Export();
    sent.RemoveValue("", "Registrated");
    if (!sent.IsSubkeyExist("Diz")) tree.RemoveSubkey("Diz");
    tree.Import("", sent);
    lesson.Import(lesson.nId, tree);
  };
  const saveHandler =
    (finish: (lesson: CLesson) => void): Area[string] =>
    (call) => {
      requirePermission(call, `${right}basic.`, BITS_WRITE);
      lessons.change(idIn(call), (lesson) => {
        requireState(lesson, planning);
        edit(lesson, call);
        finish(lesson);
      });
    };
  const stateHandler =
    ([from, to, bits]: [State[], State, number]): Area[string] =>
    (call) => {
      requirePermission(call, right, bits);
      const lesson = lessons.change(idIn(call), (one) => {
        requireState(one, ...from);
        one.nStatus = to;
      });
      removeFeedbackTodos(call, lesson.nId);
      if (to === evaluating) addFeedbackTodos(call.company, lesson, call.push, evaluations.of(lesson.nId));
    };

  return {
    ...lessons.area,
    ...Object.fromEntries(
      Object.entries(stateChanges).map(([name, move]) => [`POST ${path}/${name}`, stateHandler(move)]),
    ),
    [`POST ${path}/Get`]: async (call) => {
      const tree = (await lessons.area[`POST ${path}/Get`]!(call)) as CConfig;
      const lesson = lessons.get(idIn(call));
      tree.WriteBool("", "_SignedIn", participantOf(lesson, call.user.id)?.[2] ?? false);
      const own = evaluations.of(lesson.nId).get(call.user.id);
      if (own) tree.Replace("Eval", own);
      return tree;
    },
    [`DELETE ${path}/Remove`]: async (call) => {
      await lessons.area[`DELETE ${path}/Remove`]!(call);
      removeFeedbackTodos(call, idIn(call));
    },
    [`POST ${path}/Create`]: (call) => {
      requirePermission(call, `${right}basic.`, BITS_WRITE);
      const id = lessons.add({ nStatus: planning, nCreator: call.user.id });
      lessons.change(id, (lesson) => edit(lesson, call));
      return values({ ID: BigInt(id) });
    },
    [`POST ${path}/SaveDraft`]: saveHandler(() => {}),
    [`POST ${path}/Submit`]: saveHandler((lesson) => {
      lesson.nStatus = registering;
    }),
    [`DELETE ${path}/ATT/RemoveFrom`]: (call) => {
      requirePermission(call, `${right}basic.`, BITS_WRITE);
      const file = idIn(call, "AttID");
      lessons.change(idIn(call, "LessonID"), (lesson) => lesson.RemoveTblAtt(file));
      call.company.files.delete(file);
    },
  };
}
