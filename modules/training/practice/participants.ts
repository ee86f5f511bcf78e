/** Calls about a lesson's participants on the practice server: attendance and evaluations. */
import { BITS_WRITE } from "#records";
import { type Area, type Call, idIn, Refusal, requirePermission } from "../../../server/area.ts";
import { values } from "../../../server/trees.ts";
import { lessonState } from "../lesson-records.ts";
import type { Evaluations } from "./evaluations.ts";
import { type Lessons, participantOf, path, removeFeedbackTodos, requireState, right } from "./lessons.ts";

const { executing, evaluating } = lessonState;

export function participantCalls(lessons: Lessons, evaluations: Evaluations): Area {
  /** Records whether these users have come to the lesson. Returns those who aren't participants. */
  const signIn = (call: Call, users: number[]): number[] => {
    requirePermission(call, `${right}partici.`, BITS_WRITE);
    const nonParticipants: number[] = [];
    lessons.change(idIn(call, "LessonID"), (lesson) => {
      requireState(lesson, executing, evaluating);
      for (const user of users) {
        const participant = participantOf(lesson, user);
        if (participant) participant[2] = call.body.ReadBool("", "SignIn");
        else nonParticipants.push(user);
      }
    });
    return nonParticipants;
  };

  return {
    [`POST ${path}/Evaluate`]: (call) => {
      const [id, user] = [idIn(call), call.user.id];
      lessons.change(id, (lesson) => {
        requireState(lesson, evaluating);
        if (!participantOf(lesson, user)) throw new Refusal("err.trn.lesson.participant", "", 403);
        evaluations.of(id).set(user, call.body.ObtainSubkeyIfExist("Eval").Export());
        lesson.iScore = evaluations.results(id);
      });
      removeFeedbackTodos(call, id, (owner) => owner === user);
    },
    [`PUT ${path}/SignedIn`]: (call) => {
      const [nonParticipant] = signIn(call, [call.body.ReadDWord("", "UserID")]);
      if (nonParticipant !== undefined) throw new Refusal("err.trn.lesson.participant", String(nonParticipant), 404);
    },
    [`PUT ${path}/BatchSignedIn`]: (call) => {
      const users = call.body.ReadString("", "UidList").split(",").filter(Boolean).map(Number);
      return values({ InvUidList: signIn(call, users).join(",") });
    },
  };
}
