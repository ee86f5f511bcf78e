/*
 * Keeps the recruitment module's talents: it checks permissions, sends the requests for one talent
 * and for the table's options, and turns the latest page into grid rows and choices. Requests that
 * save a talent export the current one, and the handlers of `Add` and `GetDefaultCust` write back
 * into it, so forms and requests share one record. The options are a separate shared tree that
 * `GetAdvOpt` fills and `SetAdvOpt` sends, so they have to be loaded before they are saved.
 */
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
  /**
   * This initial tree stays in use until `GetAdvOpt` gets a response. The flag below tells the two
   * states apart.
   */
  private advancedOptions = new CConfig();
  private hasLoadedAdvancedOptions = false;

  TalentCanWrite = () => this.HasPermission("#hr.stf.talent.", BITS_WRITE);
  TalentCanManage = () => this.HasPermission("#hr.stf.talent.", BIT_MANAGE);
  TalentCanQuery = () => this.HasPermission("#hr.stf.talent.query.", BITS_READ);

  RetriveList = this.defineListRequest({ stDpt: departmentColumn, nGPos: sentIfNonZero(dword("GPos")) });
  AdvQuery = this.query();

  // ---- the current talent ----

  getCurrentTalent = (bNew?: boolean): CTalent => this.getCurrent(bNew) ?? this.getCurrent(true)!;
  Create = this.defineCurrentRecordRequest("POST Create", "Talent");
  Update = this.defineCurrentRecordRequest("POST Update", "Talent");
  EditPortrait = this.definePortraitCropRequest("TalentID");

  /** Unlike `Create`, this call returns a 32-bit id. `ReadRawValue` reads both sizes. */
  Add = this.currentRecord.updateWith((update) =>
    this.defineRequest(
      `POST ${talentTablePath}/Add`,
      () => this.getCurrentTalent().Export(),
      (response) =>
        update((talent) => {
          // If the read gives null or undefined, the id becomes "0". Text can hold any 64-bit id,
          // while a JavaScript number is exact only up to 2^53.
          talent.nId = String(response.ReadRawValue("", "ID") ?? 0);
        }),
    ),
  );
  /** Saves the current talent. */
  Reset = this.defineRequest(`POST ${talentTablePath}/Reset`, () => {
    const talent = this.getCurrentTalent();
    const tree = talent.Export();
    // Puts the id into the root of the exported tree as a 64-bit value, so the body names the
    // record to save, whatever `Export` wrote.
    tree.WriteQWord("", "ID", talent.nId);
    return tree;
  });

  // ---- options of the table ----

  RecalAllSp = this.defineRequest(`PUT ${talentTablePath}/RecalcAllSearchingPhrases`);
  /** Loads the options. `GetAdvOptInfo` returns them. */
  GetAdvOpt = this.defineRequest(`GET ${talentTablePath}/GetAdvOpt`, undefined, (response) => {
    this.advancedOptions = response;
    this.hasLoadedAdvancedOptions = true;
  });
  /**
   * The function reads the field when it is called, so it sends the tree that was loaded last.
   * Changes made through `GetAdvOptInfo` are included, because that method returns the same object
   * and no copy.
   */
  SetAdvOpt = this.defineRequest(`PUT ${talentTablePath}/SetAdvOpt`, () => this.advancedOptions);
  GetAdvOptInfo = () => this.advancedOptions;
  IsLoadAdvOpt = () => this.hasLoadedAdvancedOptions;
  /** Loads the default options of new talents into the current one. */
  GetDefaultCust = this.currentRecord.updateWith((update) =>
    this.defineRequest(`GET ${defaultOptionsUrl}`, undefined, (response) =>
      update((talent) => {
        // Replaces the whole tree: values that the talent already had in `cfgCust` aren't merged.
        talent.cfgCust = response;
      }),
    ),
  );

  // ---- the latest page ----

  /** Returns the latest page as rows for a grid. */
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
      models().getSiteAndPlaceMgr().getSiteOrPlaceName(row.nSite),
      getJobPositionMgr()?.nameOf(row.nJobPos) ?? "",
    ]);
  GetComboInfo = ({ bAddNone = false } = {}) => this.choices((row) => row.stName, bAddNone && "<None>");
  GetNameById = (id: Id) => this.nameOf(id, (row) => row.stName);
  /** Replaces the latest page with the talents in a response. */
  RefreshTalentTbl = (response: CConfig): void => {
    this.page = this.rowsOf(response);
  };
}

addAliases(CTalentMgr, {
  RemoveById: "remove",
  RemoveEntityById: "removeListRow",
  AddOrUpdateEntity: "updateListRow",
  GetEntityById: "find",
  GetCurTalent: "getCurrentTalent",
});
