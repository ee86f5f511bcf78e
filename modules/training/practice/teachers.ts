/** Teachers on the practice server. */
import { BITS_WRITE, CConfig, dword, text } from "#records";
import { type Area, bitsOf, type Call, Refusal } from "../../../server/area.ts";
import type { Company } from "../../../server/company.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { CPartTeacher, CTeacher } from "../teacher-records.ts";

const path = "/KVB/DAPI/HR/TRN/SVO/Teacher";
const right = "#hr.trn.teacher.";

export function teacherArea(company: Company): Area {
  const teachers = new PracticeList(company, {
    path,
    row: CPartTeacher,
    record: CTeacher,
    right,
    parts: ["basic", ["contact", "Contact"], ["lessons", "Lessons"]],
    filters: {
      nInstitution: dword("Ins."),
      nGeoSite: dword("GPos"),
      stRspDpt: text("Dpt."),
      nCourseId: dword("Course"),
    },
    isWanted: ({ gnCourseIds }, { nCourseId }) => nCourseId === undefined || gnCourseIds.includes(nCourseId),
    query: {
      0: ({ nId }) => nId,
      3: ({ stName }) => stName,
      4: ({ stCategory }) => stCategory,
      7: ({ nInstitution }) => nInstitution,
      8: ({ stRspDpt }) => stRspDpt,
      9: ({ nGeoSite }) => nGeoSite,
    },
  });
  const employee = company.people.get(13)!;
  teachers.add({
    stName: employee.name,
    stCategory: "内部",
    nUID: employee.id,
    nGeoSite: 1,
    stRspDpt: "13",
    gnCourseIds: [1, 2],
  });
  teachers.add({
    stName: "顾明",
    stCategory: "外部",
    nInstitution: 2,
    nGeoSite: 2,
    stRspDpt: "14",
    gnCourseIds: [3, 4],
  });

  const mustWrite = (call: Call) => {
    if (!(bitsOf(call, right) & BITS_WRITE)) throw new Refusal("err.websvo.no_right", "", 403);
  };
  /** Only what a page may change. */
  const edit = (id: string, { body }: Call) =>
    teachers.change(id, (teacher) => {
      const tree = teacher.write(new CConfig(), true);
      for (const part of tree.GetAllSubkeys(false)) tree.RemoveSubkey(part);
      tree.Import("", new CTeacher(id, body.ObtainSubkeyIfExist("Teacher")).Export());
      teacher.Import(id, tree);
    });
  const answerId = (id: string) => {
    const answer = new CConfig();
    answer.WriteQWord("", "ID", id);
    return answer;
  };

  return {
    ...teachers.area,
    [`POST ${path}/Create`]: (call) => {
      mustWrite(call);
      const id = teachers.add({});
      edit(id, call);
      return answerId(id);
    },
    [`POST ${path}/Update`]: (call) => {
      mustWrite(call);
      edit(call.body.ReadQWord("", "ID"), call);
      return undefined;
    },
    [`PUT ${path}/EditPortrait`]: (call) => {
      mustWrite(call);
      return answerId(teachers.get(call.body.ReadQWord("", "TeacherID")).stPortrait);
    },
  };
}
