/** Sample lessons: one in each state, and more than a page of open ones. */
import { ReadTime, TimeFormat } from "#records";
import type { Company } from "../../../server/company.ts";
import { say } from "../../../server/say.ts";
import { noPush } from "../../../server/todos.ts";
import { type CLesson, lessonState } from "../lesson-records.ts";
import { addFeedbackTodos, type Lessons, lessonList } from "./lessons.ts";

const day = 86_400_000;
const inDays = (days: number, hour: number): string =>
  ReadTime(String((new Date().setHours(hour, 0, 0, 0) + days * day) * 1000), TimeFormat.YMDHM);

const places = [
  ["13", 1],
  ["14", 2],
  ["12", 3],
] as const;

const lesson = (nCourse: number, days: number, nStatus: number = lessonState.registering): Partial<CLesson> => {
  const [stDepartment, nGeoSite] = places[nCourse % places.length]!;
  return {
    nCourse,
    nStatus,
    stDepartment,
    nGeoSite,
    stTeacherName: say("许静|Jing Xu"),
    stRegistrationdeadline: inDays(days - 1, 18),
    stBegin: inDays(days, 9),
    stEnd: inDays(days, 17),
    nHours: 6,
    nMaxRegistrable: 20,
    nMinRegistrable: 5,
    stVenue: say("三楼培训室|Training room, 3rd floor"),
    fExpenses: nCourse * 100.5,
    nCreator: 3,
  };
};

export function makeLessons(company: Company): Lessons {
  const lessons = lessonList(company);
  const { planning, executing, evaluating, closed, canceled } = lessonState;
  const present = [
    ["0000", 1, true, "0"],
    ["0001", 5, false, "0"],
  ] as CLesson["gmixParticipants"];
  const past = { gmixParticipants: present, nRegistrated: present.length };
  lessons.add(lesson(1, 60, planning));
  lessons.add({ ...lesson(2, 0, executing), ...past });
  const held = lessons.add({ ...lesson(3, -92, evaluating), ...past });
  addFeedbackTodos(company, lessons.get(held), noPush, undefined, Date.now() - 91 * day);
  lessons.add({ ...lesson(6, -400, closed), ...past });
  lessons.add(lesson(4, -30, canceled));
  lessons.add({ ...lesson(5, 3), nMaxRegistrable: 2, ...past });
  lessons.add({ ...lesson(1, 5), stRegistrationdeadline: inDays(-1, 18) });
  // add the next lessons last, because lists begin with the lesson that was added last
  for (let week = 6; week > 0; week -= 1) {
    for (const course of [5, 4, 3, 2, 1]) lessons.add(lesson(course, week * 7 + course));
  }
  return lessons;
}
