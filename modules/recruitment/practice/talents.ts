/** Who has applied, on the practice server. */
import { BITS_WRITE, CConfig, text } from "#records";
import { type Area, bitsOf, type Call, Refusal } from "../../../server/area.ts";
import type { Company, Person } from "../../../server/company.ts";
import { PracticeList } from "../../../server/practice-list.ts";
import { samplePicture } from "../../../server/sample-picture.ts";
import { keepFile } from "../../../server/uploads.ts";
import { CPartTalent, CTalent } from "../talent-records.ts";

const [path, table] = ["/KVB/DAPI/HR/STF/SVO/Talent", "/KVB/DAPI/HR/STF/Talent"];
const right = "#hr.stf.talent.";

const names = ["顾晨", "沈一鸣", "陆遥", "苏婉", "韩青", "唐嘉", "白露", "江源", "方舟", "叶蓁", "程野", "乔安"];

function mustWrite(call: Call): void {
  if (!(bitsOf(call, right) & BITS_WRITE)) throw new Refusal("err.websvo.no_right", "", 403);
}
function answerId(id: string): CConfig {
  const answer = new CConfig();
  answer.WriteQWord("", "ID", id);
  return answer;
}

export function makeTalents(company: Company) {
  const talents = new PracticeList(company, {
    path,
    row: CPartTalent,
    record: CTalent,
    right,
    parts: ["basic", ["contact", "Contact"], ["resume", "Resume"], ["interview", "Interview"]],
    filters: { stDepartment: text("Dpt.") },
    query: {
      0: ({ nId }) => nId,
      2: ({ stTimestamp }) => stTimestamp,
      3: ({ stDepartment }) => stDepartment,
      4: ({ nSite }) => nSite,
      6: ({ nJobPos }) => nJobPos,
      7: ({ nScore }) => nScore,
      8: ({ stName }) => stName,
    },
  });
  const all = names.map((stName, index): [id: string, name: string] => {
    const values = { stName, stDepartment: index % 2 === 0 ? "11" : "12", nSite: 1, nJobPos: index % 2 === 0 ? 3 : 5 };
    return [talents.add(values), stName];
  });
  const colleagues = new Map<Person, string>();

  const write = (id: string, tree: CConfig) =>
    talents.change(id, (talent) => {
      const { stPortrait } = talent;
      talent.Import(id, tree);
      talent.stPortrait = stPortrait;
    });
  const add = (call: Call, tree: CConfig) => {
    mustWrite(call);
    const id = talents.add({});
    write(id, tree);
    return answerId(id);
  };
  const reset = (call: Call, tree: CConfig) => {
    mustWrite(call);
    write(call.body.ReadQWord("", "ID"), tree);
    return undefined;
  };
  let options = new CConfig();

  const area: Area = {
    ...talents.area,
    [`POST ${path}/Create`]: (call) => add(call, call.body.ObtainSubkeyIfExist("Talent")),
    [`POST ${path}/Update`]: (call) => reset(call, call.body.ObtainSubkeyIfExist("Talent")),
    [`PUT ${path}/EditPortrait`]: (call) => {
      mustWrite(call);
      const id = call.body.ReadQWord("", "TalentID");
      const picture = { name: "portrait.png", type: "image/png", content: samplePicture() };
      const [file] = keepFile(company, picture, (user) => talents.mayRead(id, user));
      talents.change(id, (talent) => {
        talent.stPortrait = file;
      });
      return answerId(file);
    },
    [`POST ${table}/Add`]: (call) => add(call, call.body),
    [`POST ${table}/Reset`]: (call) => reset(call, call.body),
    [`PUT ${table}/RecalcAllSearchingPhrases`]: () => undefined,
    [`GET ${table}/GetAdvOpt`]: () => options,
    [`PUT ${table}/SetAdvOpt`]: (call) => {
      mustWrite(call);
      options = call.body;
      return undefined;
    },
  };
  return {
    area,
    all,
    add: (stName: string) => talents.add({ stName }),
    /** Colleagues who apply are talents, too. */
    ofColleague(person: Person): string {
      const { name: stName, department: stDepartment, site: nSite } = person;
      const id = colleagues.get(person) ?? talents.add({ stName, stDepartment, nSite });
      colleagues.set(person, id);
      return id;
    },
  };
}
export type Talents = ReturnType<typeof makeTalents>;
