/** Teachers on the practice server. */
import { BITS_WRITE, CConfig, dword, text } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { type ApiCall, idIn, type Routes, requirePermission } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { CPartTeacher, CTeacher } from "../teacher-records.ts";

const teacherPath = "/KVB/DAPI/HR/TRN/SVO/Teacher";
/**
 * The list of teachers and the write routes below use the same prefix, so reading and writing are
 * governed by one right.
 */
const teacherRight = "#hr.trn.teacher.";

/**
 * Creates the list, adds an internal and an external sample teacher, and returns the routes of the
 * list together with those for creating and editing.
 */
export function makeTeacherRoutes(company: Company): Routes {
  const teachers = new PracticeList(company, {
    path: teacherPath,
    row: CPartTeacher,
    record: CTeacher,
    right: teacherRight,
    restrictedParts: ["basic", ["contact", "Contact"], ["lessons", "Lessons"]],
    filters: {
      nInstitution: dword("Ins."),
      nGeoSite: dword("GPos"),
      stRspDpt: text("Dpt."),
      nCourseId: dword("Course"),
    },
    // Without a course in the filter every teacher matches. With one, the teacher must have it
    // among several: gnCourseIds [1, 2] matches course 2 but not course 3.
    matchesFilters: ({ gnCourseIds }, { nCourseId }) => nCourseId === undefined || gnCourseIds.includes(nCourseId),
    query: { 0: "nId", 3: "stName", 4: "stCategory", 7: "nInstitution", 8: "stRspDpt", 9: "nGeoSite" },
  });
  // Person 13 must exist in the practice company. The assertion only quiets the type checker, and
  // reading the name would throw without that person.
  const employee = company.people.get(13)!;
  teachers.add({
    stName: employee.name,
    stCategory: localize("内部|Internal"),
    nUID: employee.id,
    nGeoSite: 1,
    stRspDpt: "13",
    gnCourseIds: [1, 2],
  });
  // An external teacher has an institution where the internal one has nUID, the link to an
  // employee.
  teachers.add({
    stName: localize("顾明|Ming Gu"),
    stCategory: localize("外部|External"),
    nInstitution: 2,
    nGeoSite: 2,
    stRspDpt: "14",
    gnCourseIds: [3, 4],
  });

  // Handlers call this first, before they add or change anything, so that a refused call leaves
  // the list as it was.
  const requireWriteRight = (call: ApiCall) => requirePermission(call, teacherRight, BITS_WRITE);
  /** Replaces only the values that clients may change. */
  const updateTeacher = (id: string, { body }: ApiCall) =>
    teachers.change(id, (teacher) => {
      // The change is made on a tree written from the current teacher. Values at its top level
      // stay unless the import below overwrites them.
      const tree = teacher.write(new CConfig(), true);
      // Subkeys are removed whole before the import. Otherwise entries that the client has deleted
      // from a part could remain beside the new ones.
      for (const part of tree.listSubkeyNames(false)) tree.RemoveSubkey(part);
      // The body passes through a fresh CTeacher, so just what this record exports reaches the
      // tree, not whatever else the client sent. A body without "Teacher" is treated as an empty
      // one.
      tree.Import("", new CTeacher(id, body.getSubkeyOrEmpty("Teacher")).Export());
      teacher.Import(id, tree);
    });

  return {
    ...teachers.routes,
    [`POST ${teacherPath}/Create`]: (call) => {
      requireWriteRight(call);
      // The teacher is added blank first, because updateTeacher works on an existing id. Creating
      // and updating thus follow the same rules about what clients may set.
      const id = teachers.add({});
      updateTeacher(id, call);
      // Ids are text within the server, and the conversion makes the reply carry a number.
      return makeTree({ ID: BigInt(id) });
    },
    [`POST ${teacherPath}/Update`]: (call) => {
      requireWriteRight(call);
      updateTeacher(idIn(call), call);
    },
    [`PUT ${teacherPath}/EditPortrait`]: (call) => {
      requireWriteRight(call);
      return makeTree({ ID: BigInt(teachers.get(idIn(call, "TeacherID")).stPortrait) });
    },
  };
}
