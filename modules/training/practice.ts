/** Answers this module's calls on the practice server, and provides sample data. */
import { BIT_VIEW, type CConfig } from "#records";
import type { Area, Call } from "../../server/area.ts";
import { allow, type Company } from "../../server/company.ts";
import { tableCalls } from "../../server/setting-table.ts";
import { Evaluations } from "./practice/evaluations.ts";
import { lessonCalls } from "./practice/lessons.ts";
import { participantCalls } from "./practice/participants.ts";
import { addRegistrationScheme } from "./practice/registrations.ts";
import { makeLessons } from "./practice/seeds.ts";
import { courseTable, institutionTable } from "./practice/tables.ts";
import { teacherCalls } from "./practice/teachers.ts";

export default function trainingArea(company: Company): Area {
  allow(company, ["employee", "manager"], { rights: { "#hr.trn.lesson.basic.": BIT_VIEW } });
  const [courses, institutions] = [courseTable(), institutionTable()];
  const lessons = makeLessons(company);
  addRegistrationScheme(company, lessons);
  const evaluations = new Evaluations();
  return {
    ...tableCalls("/KVB/DAPI/HR/TRN", { TrnInst: institutions, Course: courses }),
    ...lessonCalls(lessons, evaluations),
    ...participantCalls(lessons, evaluations),
    ...teacherCalls(company),
    "POST /KVB/DAPI/HR/TRN/Course/GetMinInfoRev": async (call: Call) => {
      const tree = (await courses.area["POST /KVB/DAPI/HR/TRN/Course/GetMinInfoRev"]!(call)) as CConfig;
      tree.WriteString("", "Name", tree.ReadString("", "Title"));
      return tree;
    },
  };
}
