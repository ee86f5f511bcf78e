import { models, PagedService } from "#client";
import { BIT_MANAGE, BITS_READ, BITS_WRITE, CConfig, dword, type Id, sentIfNonZero, text } from "#records";
import { jobPositions } from "./jobs.ts";
import module from "./module.json";
import { CPartTalent, CTalent } from "./talent-records.ts";

const table = "/KVB/DAPI/HR/STF/Talent";
const defaultOptions = `/DRes/Plugin/${encodeURIComponent(module.name)}/fend/config/default_cust_opt/talent.ini`;

const department = sentIfNonZero(text("Dpt."));

/** People who have applied. */
export class CTalentMgr extends PagedService<CPartTalent, CTalent> {
  path = "HR/STF/SVO/Talent";
  row = CPartTalent;
  record = CTalent;
  private options = new CConfig();
  private hasOptions = false;

  TalentCanWrite = () => this.HasPermission("#hr.stf.talent.", BITS_WRITE);
  TalentCanManage = () => this.HasPermission("#hr.stf.talent.", BIT_MANAGE);
  TalentCanQuery = () => this.HasPermission("#hr.stf.talent.query.", BITS_READ);

  RetriveList = this.list({ stDpt: department, nGPos: sentIfNonZero(dword("GPos")) });
  AdvQuery = this.query();
  RemoveById = this.remove;

  // ---- the talent that somebody works on ----

  GetCurTalent = (bNew?: boolean): CTalent => this.current(bNew) ?? this.current(true)!;
  Create = this.forCurrent("POST Create", "Talent");
  Update = this.forCurrent("POST Update", "Talent");
  EditPortrait = this.editPortrait("TalentID");

  /** The table's ids are shorter than the list's. */
  Add = this.own.updateWith((tell) =>
    this.request(
      `POST ${table}/Add`,
      () => this.GetCurTalent().Export(),
      (answer) =>
        tell((talent) => {
          talent.nId = String(answer.ReadRawValue("", "ID") ?? 0);
        }),
    ),
  );
  /** Which talent it is stands beside what it holds. */
  Reset = this.request(`POST ${table}/Reset`, () => {
    const talent = this.GetCurTalent();
    const tree = talent.Export();
    tree.WriteQWord("", "ID", talent.nId);
    return tree;
  });

  // ---- options of the whole table ----

  RecalAllSp = this.request(`PUT ${table}/RecalcAllSearchingPhrases`);
  GetAdvOpt = this.request(`GET ${table}/GetAdvOpt`, undefined, (answer) => {
    this.options = answer;
    this.hasOptions = true;
  });
  SetAdvOpt = this.request(`PUT ${table}/SetAdvOpt`, () => this.options);
  GetAdvOptInfo = () => this.options;
  IsLoadAdvOpt = () => this.hasOptions;
  GetDefaultCust = this.own.updateWith((tell) =>
    this.request(`GET ${defaultOptions}`, undefined, (answer) =>
      tell((talent) => {
        talent.cfgCust = answer;
      }),
    ),
  );

  // ---- the last page ----

  GetListInfo = () =>
    this.page.map((row) => [
      row.nId,
      row.stName,
      row.stDepartment,
      row.nSite,
      row.nJobPos,
      row.nScore,
      row.stTimestamp,
      models().GetUserMgr().GetGroupNameById(row.stDepartment),
      models().GetSiteGeoMgr().GetCityNameById(row.nSite),
      jobPositions()?.GetTitleWidthNumById(row.nJobPos) ?? "",
    ]);
  GetComboInfo = ({ bAddNone = false } = {}) => this.choices((row) => row.stName, bAddNone && "<None>");
  GetNameById = (id: Id) => this.nameOf(id, (row) => row.stName);
  RefreshTalentTbl = (answer: CConfig): void => {
    this.page = this.rowsOf(answer);
  };
  GetEntityById = (id: Id) => this.find(id);
  RemoveEntityById = (id: Id) => this.drop(id);
  AddOrUpdateEntity = () => this.updateListRow();
}
