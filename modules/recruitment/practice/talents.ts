/** Applicants ("talents") on the practice server. */
import { BITS_WRITE, CConfig, text } from "#records";
import type { Company, Person } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { type ApiCall, idIn, type Routes, requirePermission } from "../../../server/routes.ts";
import { getSamplePicture } from "../../../server/sample-picture.ts";
import { makeTree } from "../../../server/trees.ts";
import { storeFile } from "../../../server/uploads.ts";
import { CPartTalent, CTalent } from "../talent-records.ts";

/**
 * Two sets of routes work on the same talent records. They differ in where the record sits in the
 * request body.
 */
const [talentPath, talentTablePath] = ["/KVB/DAPI/HR/STF/SVO/Talent", "/KVB/DAPI/HR/STF/Talent"];
const talentRight = "#hr.stf.talent.";

const talentNames = [
  "顾晨|Chen Gu",
  "沈一鸣|Yiming Shen",
  "陆遥|Yao Lu",
  "苏婉|Wan Su",
  "韩青|Qing Han",
  "唐嘉|Jia Tang",
  "白露|Lu Bai",
  "江源|Yuan Jiang",
  "方舟|Zhou Fang",
  "叶蓁|Zhen Ye",
  "程野|Ye Cheng",
  "乔安|An Qiao",
].map(localize);

const requireWriteRight = (call: ApiCall) => requirePermission(call, talentRight, BITS_WRITE);

/**
 * Keeps the talent list, the map of employees and the table options in one closure, shared by the
 * routes and the returned functions. Everything is created anew on each call.
 */
export function makeSampleTalents(company: Company) {
  const talents = new PracticeList(company, {
    path: talentPath,
    row: CPartTalent,
    record: CTalent,
    right: talentRight,
    restrictedParts: ["basic", ["contact", "Contact"], ["resume", "Resume"], ["interview", "Interview"]],
    filters: { stDepartment: text("Dpt.") },
    query: { 0: "nId", 2: "stTimestamp", 3: "stDepartment", 4: "nSite", 6: "nJobPos", 7: "nScore", 8: "stName" },
  });
  // Talents alternate between department "11" with job 3 and department "12" with job 5. Ids are
  // kept with the names because the sample postings need both to make candidates.
  const talentIdsAndNames = talentNames.map((stName, index): [id: string, name: string] => {
    const talentData = {
      stName,
      stDepartment: index % 2 === 0 ? "11" : "12",
      nSite: 1,
      nJobPos: index % 2 === 0 ? 3 : 5,
    };
    return [talents.add(talentData), stName];
  });
  // Remembers which talent record belongs to which employee, so that applying to several postings
  // does not create several records.
  const talentIdByEmployee = new Map<Person, string>();

  const replaceTalentValues = (id: string, tree: CConfig) =>
    talents.change(id, (talent) => {
      // The portrait is held across Import and put back, so the sent data cannot change it. Only
      // EditPortrait sets a new one.
      const { stPortrait } = talent;
      talent.Import(id, tree);
      talent.stPortrait = stPortrait;
    });
  // Adds an empty record first to get an id, then fills it the same way as an update. The right is
  // checked before that, so a refused call leaves no empty record behind.
  const createTalent = (call: ApiCall, tree: CConfig) => {
    requireWriteRight(call);
    const id = talents.add({});
    replaceTalentValues(id, tree);
    return makeTree({ ID: BigInt(id) });
  };
  const updateTalent = (call: ApiCall, tree: CConfig) => {
    requireWriteRight(call);
    replaceTalentValues(idIn(call), tree);
  };
  // SetAdvOpt replaces this object as a whole, and GetAdvOpt returns the latest one. It starts
  // empty.
  let talentTableOptions = new CConfig();

  const routes: Routes = {
    ...talents.routes,
    // Here the record is in the "Talent" section of the body, whereas Add and Reset below take the
    // body itself as the record.
    [`POST ${talentPath}/Create`]: (call) => createTalent(call, call.body.getSubkeyOrEmpty("Talent")),
    [`POST ${talentPath}/Update`]: (call) => updateTalent(call, call.body.getSubkeyOrEmpty("Talent")),
    [`PUT ${talentPath}/EditPortrait`]: (call) => {
      requireWriteRight(call);
      const id = idIn(call, "TalentID");
      // The stored portrait is a fixed sample picture; the content of the request does not affect
      // it.
      const picture = { name: "portrait.png", type: "image/png", content: getSamplePicture() };
      // The last argument ties access to the picture to the talent: the test asks whether the
      // given user may read that record.
      const [file] = storeFile(company, picture, (user) => talents.mayRead(id, user));
      talents.change(id, (talent) => {
        talent.stPortrait = file;
      });
      return makeTree({ ID: BigInt(file) });
    },
    [`POST ${talentTablePath}/Add`]: (call) => createTalent(call, call.body),
    [`POST ${talentTablePath}/Reset`]: (call) => updateTalent(call, call.body),
    [`PUT ${talentTablePath}/RecalcAllSearchingPhrases`]: () => undefined,
    [`GET ${talentTablePath}/GetAdvOpt`]: () => talentTableOptions,
    [`PUT ${talentTablePath}/SetAdvOpt`]: (call) => {
      requireWriteRight(call);
      talentTableOptions = call.body;
    },
  };
  return {
    routes,
    all: talentIdsAndNames,
    add: (stName: string) => talents.add({ stName }),
    /** Returns the id of the talent record of an employee who applies. Creates the record if needed. */
    findOrAddTalent(person: Person): string {
      const { name: stName, departmentId: stDepartment, siteId: nSite } = person;
      // Name, department and site are copied from the employee only when the record is created.
      // Later calls return the known id and leave the record unchanged.
      const id = talentIdByEmployee.get(person) ?? talents.add({ stName, stDepartment, nSite });
      talentIdByEmployee.set(person, id);
      return id;
    },
  };
}
export type PracticeTalents = ReturnType<typeof makeSampleTalents>;
