/** Lessons on the practice server. */
import { BIT_MANAGE, BITS_WRITE, CConfig, dword, text } from "#records";
import type { Company } from "../../../server/company.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import {
  type ApiCall,
  idIn,
  type Push,
  permissionBitsOf,
  Refusal,
  type Routes,
  requirePermission,
} from "../../../server/routes.ts";
import { type Todo, todoStoreOf } from "../../../server/todos.ts";
import { makeTree } from "../../../server/trees.ts";
import { CLesson, CPartLesson, lessonState } from "../lesson-records.ts";
import type { Evaluations } from "./evaluations.ts";

export const lessonPath = "/KVB/DAPI/HR/TRN/SVO/Lesson";
export const lessonRight = "#hr.trn.lesson.";
const feedbackTodoType = 67344;

export const makeLessonList = (company: Company) =>
  new PracticeList(company, {
    path: lessonPath,
    row: CPartLesson,
    record: CLesson,
    right: lessonRight,
    restrictedParts: ["basic", ["partici", "Participants"], ["score", "Score"], ["cost", "Cost"]],
    filters: {
      nCourse: dword("Course"),
      nStatus: dword("Status"),
      nGeoSite: dword("GPos"),
      stDepartment: text("Dpt."),
    },
    // only planners see lessons in planning
    mayRead: (lesson, user) => !lesson.IsPlanning() || (permissionBitsOf({ user }, lessonRight) & BITS_WRITE) !== 0,
    query: { 0: "nId", 3: "nStatus", 4: "nCourse", 6: "stDepartment", 7: "nGeoSite", 11: "nHours", 16: "nCreator" },
  });
export type LessonList = ReturnType<typeof makeLessonList>;

type LessonState = (typeof lessonState)[keyof typeof lessonState];

/**
 * Passes if the lesson is in one of the given states, and otherwise refuses with status 409.
 */
export function requireLessonState(lesson: CLesson, ...states: LessonState[]): void {
  if (!states.some((state) => state === lesson.nStatus)) throw new Refusal("err.trn.lesson.state", "", 409);
}
/**
 * Returns the lesson's own entry, not a copy, so writing to it inside a change updates the lesson.
 * The entry holds the user id at index 1 and the attendance at index 2.
 */
export const findParticipant = ({ gmixParticipants }: CLesson, user: number) =>
  gmixParticipants.find(([, id]) => id === user);

const { planning, registering, executing, evaluating, closed, canceled } = lessonState;
/** The calls that change a lesson's state, with the right that each of them requires. */
const stateChanges: Record<string, [from: LessonState[], to: LessonState, bits: number]> = {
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
  // Lesson ids are strings. BigInt keeps all digits of a long id, which Number would round.
  const content = { CourseID: nCourse, LessonID: BigInt(nId) };
  for (const [, ownerId] of gmixParticipants) {
    // With the default empty map, every participant gets a to-do.
    if (!evaluations.has(ownerId))
      todoStoreOf(company).add({ ownerId, type: feedbackTodoType, targetId: ownerId, time, content }, push);
  }
}

/** Removes the lesson's feedback to-dos, optionally only those of some people. */
export function removeFeedbackTodos(
  { company, push }: ApiCall,
  lesson: string,
  isOwner = (_owner: number) => true,
): void {
  // The id is compared as a string, the form in which records hold it.
  const isAboutLesson = (tree: CConfig) => tree.ReadQWord("", "LessonID") === lesson;
  const isMatchingTodo = ({ ownerId, type, content }: Todo) =>
    type === feedbackTodoType && isOwner(ownerId) && isAboutLesson(content);
  todoStoreOf(company).remove(isMatchingTodo, push);
}

export function makeLessonRoutes(lessons: LessonList, evaluations: Evaluations): Routes {
  /** Replaces only the values that planners may change. */
  const updateLesson = (lesson: CLesson, { body }: ApiCall) => {
    // Starts from the stored lesson and lays the sent values over it, so values that the client
    // doesn't send are kept.
    const tree = lesson.write(new CConfig(), true);
    const sentValues = new CLesson(lesson.nId, body.getSubkeyOrEmpty("Lesson")).Export();
    // The number of registered people is counted by the server; a client's outdated number must
    // not overwrite it.
    sentValues.RemoveValue("", "Registrated");
    // Import only adds and replaces, so a discussion that the planner has switched off must be
    // removed explicitly.
    if (!sentValues.IsSubkeyExist("Diz")) tree.RemoveSubkey("Diz");
    tree.Import("", sentValues);
    lesson.Import(lesson.nId, tree);
  };
  const makeSaveHandler =
    (finish: (lesson: CLesson) => void): Routes[string] =>
    (call) => {
      requirePermission(call, `${lessonRight}basic.`, BITS_WRITE);
      lessons.change(idIn(call), (lesson) => {
        // The check comes before the update, so a refused call leaves the lesson's values as they
        // were.
        requireLessonState(lesson, planning);
        updateLesson(lesson, call);
        // Runs after the import, so the state that Submit sets here can't be overwritten by sent
        // values.
        finish(lesson);
      });
    };
  const makeStateChangeHandler =
    ([from, to, bits]: [LessonState[], LessonState, number]): Routes[string] =>
    (call) => {
      // The right is checked before the state, so a user without it is refused whatever state the
      // lesson is in.
      requirePermission(call, lessonRight, bits);
      const lesson = lessons.change(idIn(call), (one) => {
        requireLessonState(one, ...from);
        one.nStatus = to;
      });
      // Every state change first clears the lesson's feedback to-dos. A closed lesson therefore
      // keeps none, and a reopened one gets no duplicates.
      removeFeedbackTodos(call, lesson.nId);
      // Passing the stored evaluations matters for ReOpen: those who have already evaluated aren't
      // asked again.
      if (to === evaluating) addFeedbackTodos(call.company, lesson, call.push, evaluations.evaluationsOf(lesson.nId));
    };

  return {
    ...lessons.routes,
    ...Object.fromEntries(
      Object.entries(stateChanges).map(([name, stateChange]) => [
        `POST ${lessonPath}/${name}`,
        makeStateChangeHandler(stateChange),
      ]),
    ),
    [`POST ${lessonPath}/Get`]: async (call) => {
      // Calls the list's own route, which this entry replaces, and then adds the values that
      // depend on the user who asks.
      const lessonTree = (await lessons.routes[`POST ${lessonPath}/Get`]!(call)) as CConfig;
      const lesson = lessons.get(idIn(call));
      // A user who isn't a participant counts as not signed in.
      lessonTree.WriteBool("", "_SignedIn", findParticipant(lesson, call.user.id)?.[2] ?? false);
      const ownEvaluation = evaluations.evaluationsOf(lesson.nId).get(call.user.id);
      // Users get their own evaluation, not those of others.
      if (ownEvaluation) lessonTree.Replace("Eval", ownEvaluation);
      return lessonTree;
    },
    [`DELETE ${lessonPath}/Remove`]: async (call) => {
      // The removal is awaited first, so the to-dos stay if it fails.
      await lessons.routes[`DELETE ${lessonPath}/Remove`]!(call);
      removeFeedbackTodos(call, idIn(call));
    },
    [`POST ${lessonPath}/Create`]: (call) => {
      requirePermission(call, `${lessonRight}basic.`, BITS_WRITE);
      // The state and the creator are set by the server. The lesson must exist before the sent
      // values can be applied to it in the next step.
      const id = lessons.add({ nStatus: planning, nCreator: call.user.id });
      lessons.change(id, (lesson) => updateLesson(lesson, call));
      // The client needs the new id for its later calls about this lesson.
      return makeTree({ ID: BigInt(id) });
    },
    [`POST ${lessonPath}/SaveDraft`]: makeSaveHandler(() => {}),
    [`POST ${lessonPath}/Submit`]: makeSaveHandler((lesson) => {
      lesson.nStatus = registering;
    }),
    [`DELETE ${lessonPath}/ATT/RemoveFrom`]: (call) => {
      requirePermission(call, `${lessonRight}basic.`, BITS_WRITE);
      const fileId = idIn(call, "AttID");
      // The file is deleted after it has been detached. If the lesson can't be changed, the file
      // stays.
      lessons.change(idIn(call, "LessonID"), (lesson) => lesson.removeAttachment(fileId));
      call.company.files.delete(fileId);
    },
  };
}
