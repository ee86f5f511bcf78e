import { models, PagedService } from "#client";
import { addAliases, BIT_MANAGE, BITS_READ, BITS_WRITE, CConfig, dword, type Id, sentIfNonZero, text } from "#records";
import { getJobPositionMgr } from "./jobs.ts";
import module from "./module.json";
import { CPartTalent, CTalent } from "./talent-records.ts";

const talentTablePath = "/KVB/DAPI/HR/STF/Talent";
const defaultOptionsUrl = `/DRes/Plugin/${encodeURIComponent(module.name)}/fend/config/default_cust_opt/talent.ini`;

const departmentColumn = sentIfNonZero(text("Dpt."));

/** Manager of talents: people who have applied for a job. */
export class CTalentMgr extends PagedService<CPartTalent, CTalent> {
  apiPath = "HR/STF/SVO/Talent";
  rowClass = CPartTalent;
  recordClass = CTalent;
  private tableOptions = new CConfig();
  private hasLoadedTableOptions = false;

  TalentCanWrite = () => this.HasPermission("#hr.stf.talent.", BITS_WRITE); // may the user change talents?
  TalentCanManage = () => this.HasPermission("#hr.stf.talent.", BIT_MANAGE); // may the user manage talents?
  TalentCanQuery = () => this.HasPermission("#hr.stf.talent.query.", BITS_READ); // may the user search talents?

  RetriveList = this.list({ stDpt: departmentColumn, nGPos: sentIfNonZero(dword("GPos")) });
  AdvQuery = this.query(); // finds talents by conditions

  // ---- the current talent ----

  GetCurTalent = (bNew?: boolean): CTalent => this.getCurrent(bNew) ?? this.getCurrent(true)!;
  Create = this.forCurrent("POST Create", "Talent");
  Update = this.forCurrent("POST Update", "Talent");
  EditPortrait = this.editPortrait("TalentID"); // crops the portrait

  /** Unlike `Create`, this call returns a 32-bit id. `ReadRawValue` reads both sizes. */
  Add = this.currentRecord.updateWith((update) =>
    this.request(
      `POST ${talentTablePath}/Add`,
      () => this.GetCurTalent().Export(),
      (response) =>
        update((talent) => {
          talent.nId = String(response.ReadRawValue("", "ID") ?? 0);
        }),
    ),
  );
  Reset = this.request(`POST ${talentTablePath}/Reset`, () => {
    const talent = this.GetCurTalent();
    const tree = talent.Export();
    tree.WriteQWord("", "ID", talent.nId);
    return tree;
  });

  // ---- options of the table ----

  RecalAllSp = this.request(`PUT ${talentTablePath}/RecalcAllSearchingPhrases`); // updates all search phrases
  GetAdvOpt = this.request(`GET ${talentTablePath}/GetAdvOpt`, undefined, (response) => {
    this.tableOptions = response;
    this.hasLoadedTableOptions = true;
  });
  SetAdvOpt = this.request(`PUT ${talentTablePath}/SetAdvOpt`, () => this.tableOptions); // saves the table's options
  GetAdvOptInfo = () => this.tableOptions; // options of the table
  IsLoadAdvOpt = () => this.hasLoadedTableOptions; // are the options loaded?
  GetDefaultCust = this.currentRecord.updateWith((update) =>
    this.request(`GET ${defaultOptionsUrl}`, undefined, (response) =>
      update((talent) => {
        talent.cfgCust = response;
      }),
    ),
  );

  // ---- the latest page ----

  GetListInfo = () =>
    // the latest page as grid rows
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
      getJobPositionMgr()?.nameOf(row.nJobPos) ?? "",
    ]);
  GetComboInfo = ({ bAddNone = false } = {}) => this.choices((row) => row.stName, bAddNone && "<None>");
  GetNameById = (id: Id) => this.nameOf(id, (row) => row.stName);
  RefreshTalentTbl = (response: CConfig): void => {
    this.page = this.rowsOf(response);
  };
}

addAliases(CTalentMgr, {
  RemoveById: "remove",
  RemoveEntityById: "removeListRow",
  AddOrUpdateEntity: "updateListRow",
  GetEntityById: "find",
});
