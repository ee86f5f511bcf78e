/** Calls about a lesson's participants on the practice server: attendance and evaluations. */
import { BITS_WRITE } from "#records";
import { type ApiCall, idIn, Refusal, type Routes, requirePermission } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { lessonState } from "../lesson-records.ts";
import type { Evaluations } from "./evaluations.ts";
import {
  findParticipant,
  type LessonList,
  lessonPath,
  lessonRight,
  removeFeedbackTodos,
  requireLessonState,
} from "./lessons.ts";

const { executing, evaluating } = lessonState;

export function makeParticipantRoutes(lessons: LessonList, evaluations: Evaluations): Routes {
  /** Records whether these users have come to the lesson. Returns those who aren't participants. */
  const recordAttendance = (call: ApiCall, userIds: number[]): number[] => {
    requirePermission(call, `${lessonRight}partici.`, BITS_WRITE);
    const nonParticipants: number[] = [];
    // Attendance is written into the participants' entries inside the change. Someone who isn't a
    // participant doesn't stop the rest: for users 5 and 77, 5 is recorded and [77] is returned.
    lessons.change(idIn(call, "LessonID"), (lesson) => {
      // Attendance can still be corrected while the participants evaluate.
      requireLessonState(lesson, executing, evaluating);
      for (const userId of userIds) {
        const participant = findParticipant(lesson, userId);
        if (participant) participant[2] = call.body.ReadBool("", "SignIn");
        else nonParticipants.push(userId);
      }
    });
    return nonParticipants;
  };

  return {
    [`POST ${lessonPath}/Evaluate`]: (call) => {
      const [id, user] = [idIn(call), call.user.id];
      lessons.change(id, (lesson) => {
        requireLessonState(lesson, evaluating);
        if (!findParticipant(lesson, user)) throw new Refusal("err.trn.lesson.participant", "", 403);
        // Stored by user id, so a second evaluation by the same user replaces the first.
        evaluations.evaluationsOf(id).set(user, call.body.getSubkeyOrEmpty("Eval").copySubtree());
        // Must follow the line above, or the new evaluation would be missing from the averages.
        lesson.iScore = evaluations.calculateScores(id);
      });
      // Clears the to-do of this user; the other participants still have to evaluate.
      removeFeedbackTodos(call, id, (owner) => owner === user);
    },
    [`PUT ${lessonPath}/SignedIn`]: (call) => {
      // For a single user, a non-participant is an error; the batch call returns such ids instead.
      const [nonParticipant] = recordAttendance(call, [call.body.ReadDWord("", "UserID")]);
      if (nonParticipant !== undefined) throw new Refusal("err.trn.lesson.participant", String(nonParticipant), 404);
    },
    [`PUT ${lessonPath}/BatchSignedIn`]: (call) => {
      // Empty parts are dropped before the conversion, because Number("") is 0 and would be taken
      // for a user id. "5,77" gives [5, 77], and an empty list gives [].
      const userIds = call.body.ReadString("", "UidList").split(",").filter(Boolean).map(Number);
      return makeTree({ InvUidList: recordAttendance(call, userIds).join(",") });
    },
  };
}
