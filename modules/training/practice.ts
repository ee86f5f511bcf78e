/** Answers this module's calls on the practice server, and provides sample data. */
import { BIT_VIEW, type CConfig } from "#records";
import { type Company, grantPermissions } from "../../server/company.ts";
import type { ApiCall, Routes } from "../../server/routes.ts";
import { createTableRoutes } from "../../server/setting-table.ts";
import { Evaluations } from "./practice/evaluations.ts";
import { makeLessonRoutes } from "./practice/lessons.ts";
import { makeParticipantRoutes } from "./practice/participants.ts";
import { addRegistrationScheme } from "./practice/registrations.ts";
import { makeSampleLessons } from "./practice/seeds.ts";
import { makeCourseTable, makeInstitutionTable } from "./practice/tables.ts";
import { makeTeacherRoutes } from "./practice/teachers.ts";

/**
 * Builds the sample data once and shares it between the route groups. Registrations, lesson calls
 * and attendance calls must get the same lessons object, or a change made through one wouldn't
 * show in the others.
 */
export default function createTrainingRoutes(company: Company): Routes {
  grantPermissions(company, ["employee", "manager"], { rights: { "#hr.trn.lesson.basic.": BIT_VIEW } });
  const [courses, institutions] = [makeCourseTable(), makeInstitutionTable()];
  const lessons = makeSampleLessons(company);
  addRegistrationScheme(company, lessons);
  const evaluations = new Evaluations();
  // Later entries win over earlier ones with the same key, so the course route at the end replaces
  // the one from the table routes.
  return {
    ...createTableRoutes("/KVB/DAPI/HR/TRN", { TrnInst: institutions, Course: courses }),
    ...makeLessonRoutes(lessons, evaluations),
    ...makeParticipantRoutes(lessons, evaluations),
    ...makeTeacherRoutes(company),
    "POST /KVB/DAPI/HR/TRN/Course/GetMinInfoRev": async (call: ApiCall) => {
      // Calls the table's own route directly; going through the returned object would make this
      // handler call itself.
      const courseRecord = (await courses.routes["POST /KVB/DAPI/HR/TRN/Course/GetMinInfoRev"]!(call)) as CConfig;
      // Clients of this call find the title under Name as well.
      courseRecord.WriteString("", "Name", courseRecord.ReadString("", "Title"));
      return courseRecord;
    },
  };
}
