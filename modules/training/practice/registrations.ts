/** Registrations for lessons on the practice server. */
import { dateTimeToMicroseconds, GetNowDateTime, TimeFormat } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { RequestState, requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { Refusal } from "../../../server/routes.ts";
import { type CLesson, lessonState } from "../lesson-records.ts";
import { requestTypeIds } from "../request-types.ts";
import { type LessonList, requireLessonState } from "./lessons.ts";

/**
 * The id is handled as text: it is compared with "0" below and with the keys of the lesson list by
 * ===, so it must not be converted to a number here.
 */
const lessonIdIn = ({ form }: StoredRequest) => form.ReadQWord("Register Info", "LessonID");
/**
 * Asks for no more than the form, because targetIdOf is given a bare form and not a whole request.
 * It wraps that form in an object to share this reader with the checks.
 */
const employeeIdIn = ({ form }: Pick<StoredRequest, "form">) => form.ReadDWord("Register Info", "Employee");

/**
 * Runs when a request is submitted and again when it is approved, and throws at the first rule
 * that fails: state, seats, then duplicates. With nMaxRegistrable 2, a lesson passes at
 * nRegistrated 1 and is refused at 2.
 */
function requirePossibleRegistration(lesson: CLesson, employee: number): void {
  requireLessonState(lesson, lessonState.registering);
  if (lesson.nRegistrated >= lesson.nMaxRegistrable) throw new Refusal("err.trn.lesson.full", "", 409);
  // The second item of a participant entry is the employee id, in the same position where
  // onApproved puts it.
  if (lesson.gmixParticipants.some(([, id]) => id === employee)) {
    throw new Refusal("err.trn.lesson.registered", "", 409);
  }
}

/**
 * Both times are text in the YMDHM layout, so comparing the text compares the times. The minute of
 * the deadline itself still counts as in time, and a lesson without a deadline is open for as long
 * as its state allows.
 */
function requireBeforeDeadline({ stRegistrationdeadline }: CLesson): void {
  if (!stRegistrationdeadline || stRegistrationdeadline >= GetNowDateTime({ stFormat: TimeFormat.YMDHM })) return;
  throw new Refusal("err.trn.lesson.deadline", stRegistrationdeadline, 409);
}

/**
 * The lesson list must be filled before this is called, because the sample requests at the end
 * pick two of its open lessons.
 */
export function addRegistrationScheme(company: Company, lessons: LessonList): void {
  const scheme = requestStoreOf(company).addScheme({
    name: localize("培训报名|Training Registration"),
    searchWords: "training course registration",
    type: requestTypeIds.nLessonRegistWftId,
    columns: {
      "Register Info": {
        Precursor: "qword",
        Employee: "dword",
        LessonID: "qword",
        "Pay Department": "text",
        "Cost Center": "dword",
        Reason: "text",
      },
    },
    steps: [{ approverCode: "M,1" }],
    targetIdOf: (form) => employeeIdIn({ form }),
    checkRequest(request) {
      // A form without a chosen lesson gives "0". Testing this before the lookup gives the
      // applicant a message of its own, with status 400 and not 409.
      if (lessonIdIn(request) === "0") throw new Refusal("err.trn.lesson.none", "", 400);
      const lesson = lessons.get(lessonIdIn(request));
      // The deadline is tested on submission only. A request that was sent in time can therefore
      // still be approved after the deadline.
      requireBeforeDeadline(lesson);
      requirePossibleRegistration(lesson, employeeIdIn(request));
    },
    // the lesson may have filled up since the request was submitted
    checkDecision(request, { result }) {
      // Result 0 is the decision that takes a seat, so only this one needs the lesson to be open
      // and not full. Other results skip the check, and a request for a full lesson can still be
      // settled.
      if (result === 0) requirePossibleRegistration(lessons.get(lessonIdIn(request)), employeeIdIn(request));
    },
    makeSummaryValues(request) {
      // Searching the entries leaves lesson undefined if none has this id, and the summary then
      // falls back to a plain text instead of the three values.
      const [, lesson] = lessons.entries().find(([id]) => id === lessonIdIn(request)) ?? [];
      return lesson ? [lesson.nCourse, dateTimeToMicroseconds(lesson.stBegin), lesson.fExpenses] : "";
    },
    onApproved(request) {
      // The counter and the list change in the same step, so that nRegistrated stays equal to the
      // number of participants. The next check reads both: one for free seats, the other for
      // duplicates.
      lessons.change(lessonIdIn(request), (lesson) => {
        lesson.nRegistrated += 1;
        lesson.gmixParticipants.push(["", employeeIdIn(request), false, request.id]);
      });
    },
  });

  // clients save these names in addition to the ids, so that readers of the request needn't load the records
  const employeeTexts = {
    "!Branch": company.findDepartment("1").name,
    "!Dpt": company.findDepartment("11").name,
    "!Manager": company.findPerson(2).name,
    "!Site": company.sites[1]!.name,
    "!Telephone": "13800000001",
  };
  const payerInfo = { "Pay Department": "11", "Cost Center": 2 };
  // The limit on seats passes over the sample lesson that has just two seats, both taken.
  const openLessons = lessons.entries().filter(([, lesson]) => lesson.IsRegistering() && lesson.nMaxRegistrable > 2);
  for (const [index, state] of [RequestState.rejected, RequestState.approved].entries()) {
    // Index 0 takes the last open lesson and index 1 the one before it, so the rejected and the
    // approved request are for different lessons. At least two lessons must pass the filter above,
    // or the destructuring throws.
    const [LessonID, { stDepartment, nGeoSite }] = openLessons.at(-1 - index)!;
    const hostDepartmentAndSite = {
      "!HostDpt": company.findDepartment(stDepartment).name,
      "!HostLocation": company.sites.find(({ id }) => id === nGeoSite)!.name,
    };
    const registrationValues = {
      Employee: 1,
      LessonID,
      ...payerInfo,
      Reason: localize("客户回访|Follow-up visits to customers"),
      ...employeeTexts,
      ...hostDepartmentAndSite,
    };
    const form = { "Register Info": registrationValues };
    requestStoreOf(company).addSampleRequest({ scheme, applicantId: 1, state, daysAgo: 100 + index, form });
  }
}
