/** Sample lessons: one in each state, and more than a page of open ones. */
import { formatStoredTime, TimeFormat } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { skipPush } from "../../../server/todos.ts";
import { type CLesson, lessonState } from "../lesson-records.ts";
import { addFeedbackTodos, type LessonList, makeLessonList } from "./lessons.ts";

const oneDayMs = 86_400_000;
/**
 * The sum is in milliseconds and is multiplied by 1000, because stored times are microseconds in
 * text form. For days 3 and hour 9 the result is 9:00 three days from today.
 */
const formatTimeDaysFromNow = (days: number, hour: number): string =>
  formatStoredTime(String((new Date().setHours(hour, 0, 0, 0) + days * oneDayMs) * 1000), TimeFormat.YMDHM);

const departmentsAndSites = [
  ["13", 1],
  ["14", 2],
  ["12", 3],
] as const;

/**
 * Times are relative to today, so the samples keep their states whenever the server starts. A
 * lesson lasts from 9:00 to 17:00 on one day, and its registration ends at 18:00 on the day
 * before.
 */
const makeLesson = (nCourse: number, days: number, nStatus: number = lessonState.registering): Partial<CLesson> => {
  // The remainder spreads courses over the three pairs: course 1 gets ["14", 2], course 2 gets
  // ["12", 3] and course 3 wraps around to ["13", 1].
  const [stDepartment, nGeoSite] = departmentsAndSites[nCourse % departmentsAndSites.length]!;
  return {
    nCourse,
    nStatus,
    stDepartment,
    nGeoSite,
    stTeacherName: localize("许静|Jing Xu"),
    stRegistrationdeadline: formatTimeDaysFromNow(days - 1, 18),
    stBegin: formatTimeDaysFromNow(days, 9),
    stEnd: formatTimeDaysFromNow(days, 17),
    nHours: 6,
    nMaxRegistrable: 20,
    nMinRegistrable: 5,
    stVenue: localize("三楼培训室|Training room, 3rd floor"),
    fExpenses: nCourse * 100.5,
    nCreator: 3,
  };
};

export function makeSampleLessons(company: Company): LessonList {
  const lessons = makeLessonList(company);
  const { planning, executing, evaluating, closed, canceled } = lessonState;
  const participants = [
    ["0000", 1, true, "0"],
    ["0001", 5, false, "0"],
  ] as CLesson["gmixParticipants"];
  // The count is taken from the list, which keeps the same rule as an approved registration:
  // nRegistrated equals the number of participants.
  const participation = { gmixParticipants: participants, nRegistrated: participants.length };
  lessons.add(makeLesson(1, 60, planning));
  lessons.add({ ...makeLesson(2, 0, executing), ...participation });
  const finishedLessonId = lessons.add({ ...makeLesson(3, -92, evaluating), ...participation });
  addFeedbackTodos(company, lessons.get(finishedLessonId), skipPush, undefined, Date.now() - 91 * oneDayMs);
  lessons.add({ ...makeLesson(6, -400, closed), ...participation });
  lessons.add(makeLesson(4, -30, canceled));
  // Two seats and two participants make this lesson full while it is still in the registering
  // state.
  lessons.add({ ...makeLesson(5, 3), nMaxRegistrable: 2, ...participation });
  // The lesson is still five days away, but its deadline was yesterday at 18:00, so a new request
  // for it is refused.
  lessons.add({ ...makeLesson(1, 5), stRegistrationdeadline: formatTimeDaysFromNow(-1, 18) });
  // add the next lessons last, because lists begin with the lesson that was added last
  for (let weeksAhead = 6; weeksAhead > 0; weeksAhead -= 1) {
    // Six weeks of five courses make 30 lessons, added from the farthest to the nearest: the first
    // begins in 6 * 7 + 5 = 47 days, the last in 1 * 7 + 1 = 8 days. The nearest lesson thus comes
    // first in lists.
    for (const course of [5, 4, 3, 2, 1]) lessons.add(makeLesson(course, weeksAhead * 7 + course));
  }
  return lessons;
}
