import { gridRow, lpk, SettingTable } from "#client";
import { addAliases, BIT_MANAGE, type CConfig, double, dword, type Id, sentIfGiven, text } from "#records";
import type { CUserExt } from "./extensions.ts";
import { attendanceModel } from "./managers.ts";
import module from "./module.json";
import { CPartVacationType } from "./records.ts";
import { CVacationType } from "./vacation-type.ts";

type VacationTypeRow = [
  id: number,
  name: string,
  auto: boolean,
  natureDay: boolean,
  pending: boolean,
  desc: string,
  sp: string,
];
const maxCheckedVacationTypes = 33; // in one call of `CanUse`, because types may refer to each other in a circle

const readVacationTypes = (response: CConfig): CPartVacationType[] => {
  const contentTree = response.getSubkeyOrEmpty("Content");
  return contentTree.listSubkeyNames(false).map((id) => new CPartVacationType(id, contentTree.ObtainSubkey(id)));
};

/** Vacation types: annual leave, marriage leave… */
export class CVacationTypeMgr extends SettingTable<CPartVacationType, CVacationType> {
  apiPath = "HR/AM/VA/Type";
  rowClass = CPartVacationType;
  recordClass = CVacationType;
  /** Types that were loaded with `loadVacationTypesOfEmployee`. They may be missing in the user's own list. */
  private readonly typesLoadedForEmployee = new Map<number, CPartVacationType>();

  /** Returns an array with the ids as indexes, so it has empty elements. */
  getVacationTypesIndexedById(): CPartVacationType[] {
    const typesById: CPartVacationType[] = [];
    for (const type of this.listAllRows()) typesById[type.nId] = type;
    return typesById;
  }

  override GetEntityById(id: Id): CPartVacationType | null {
    return super.GetEntityById(id) ?? this.findVacationTypeLoadedForEmployee(id);
  }
  findVacationTypeLoadedForEmployee = (id: Id): CPartVacationType | null =>
    this.typesLoadedForEmployee.get(Number(id)) ?? null;

  GetComboInfo(bAddNone = false): (VacationTypeRow | [number, string, string])[] {
    const typeRows = this.listActiveRows().map(makeVacationTypeRow);
    return bAddNone ? [...typeRows, [0, this.GetNameById(0), ""]] : typeRows;
  }

  /** Loads the types that apply to one employee. They are the callback's first argument. */
  loadVacationTypesOfEmployee = this.defineRequest(
    "POST RetriveList",
    dword("As UID"),
    (response) => {
      const loadedTypes = readVacationTypes(response);
      for (const type of loadedTypes) this.typesLoadedForEmployee.set(type.nId, type);
      return loadedTypes;
    },
    [] as CPartVacationType[],
  );

  /** Returns false if the employee must use up another type first. */
  CanUse(vacationTypeId: Id, employee: CUserExt): boolean {
    let checkedType = super.GetEntityById(vacationTypeId);
    for (let step = 0; checkedType && checkedType.nPrecursor !== 0 && step < maxCheckedVacationTypes; step++) {
      if (attendanceModel().getEmployeeAttendanceMgr().hasUsableBalance(checkedType.nPrecursor, employee)) return false;
      checkedType = super.GetEntityById(checkedType.nPrecursor);
    }
    return true;
  }

  // ---- the editor ----

  formatHiddenState = (bHidden: boolean) => lpk("hr_am.set.vatype.hide_stat", null, bHidden ? 1 : 0);

  private readonly toGridRow = (row: CPartVacationType) => {
    const [, ...cells] = makeVacationTypeRow(row);
    const { _bAutoBinding, bWithNatureDay, nHolidayAlgorithm, _bHasPendingSolution, nPrecursor, bHidden } = row;
    const { nStepMonth } = row.iStaging;
    const detailCells = [
      lpk("hr_am.set.vatype.binding_type", null, _bAutoBinding ? 0 : 1),
      lpk("hr_am.set.vatype.calc_method", { HDayALG: nHolidayAlgorithm }, bWithNatureDay ? 1 : 0),
      _bHasPendingSolution ? lpk("hr_am.set.vatype.exists") : "",
      nPrecursor,
      this.GetNameById(nPrecursor),
      bHidden,
      this.formatHiddenState(bHidden),
      row.bEnableStaging
        ? lpk("hr_am.unit.Every {N} month(s)", { N: nStepMonth })
        : lpk("hr_am.dlg.evat.staging_fmt", null, 2),
    ];
    return gridRow(row, [...cells, ...detailCells] as string[], [1, 5, 7, 8, 9, 11, 13, 14]);
  };
  /** Returns the types as rows for a grid. */
  GetVacationInfo = (bWithRetired?: boolean, bRevision?: boolean) =>
    this.makeGridRows(this.toGridRow, bWithRetired, bRevision);

  GetDetailInfoById(id: Id) {
    const row = super.GetEntityById(id);
    return row ? gridRow(row, makeVacationTypeRow(row).slice(1) as string[], [1, 5]) : [];
  }

  mayManageVacationTypes = () => this.HasPermission("#hr.am.vatype.", BIT_MANAGE);
  /** Loads the types that apply to one employee, without a load mask. */
  SynRetriveListByUID = (employeeId: number) =>
    this.loadVacationTypesOfEmployee(employeeId, null, null, { bShowLoadMask: false });
  GetDefaultVacationTypeCust = this.loadDefaultOptions(module.name, "va_type");
  CalcSalaryPercentage = this.defineRequest(
    "PUT CalcSalaryPercentage",
    { nId: dword("ID"), nUserId: dword("UID"), stFormula: sentIfGiven(text("Formula")) },
    { fPercentage: double("Percentage") },
  );
  /** Returns a type as it was at the past time for which the list was loaded. */
  GetRevEntityById = (id: Id) => this.listAllRows(true).find(({ nId }) => nId === Number(id)) ?? null;
}

addAliases(CVacationTypeMgr, {
  GetVaTypeNameByIdRev: "loadNameAtTime",
  GetCurVaType: "getCurrent",
  AddVacationType: "add",
  ResetVacationType: "save",
  AddOrUpdate: "updateListRow",
  Revmoe: "remove",
  RemoveEntity: "removeListRow",
  RetriveVaTypeListRev: "loadListAtTime",
  GetVaTypeRev: "loadRevision",
  GetVaTypeRevLst: "listRevisions",
  GetVaTypeDiffBrief: "loadChangeSummary",
  RefreshVacationTbl: "refill",
  GetVaTypeById: "load",
  GetVaTypes: "getVacationTypesIndexedById",
  GetAsUIDCacheEntityById: "findVacationTypeLoadedForEmployee",
  RetriveListByUID: "loadVacationTypesOfEmployee",
  TransHiddenDisValue: "formatHiddenState",
  VacationTypeCanManage: "mayManageVacationTypes",
});

function makeVacationTypeRow(type: CPartVacationType): VacationTypeRow {
  const { nId, stName, _bAutoBinding, bWithNatureDay, _bHasPendingSolution, stDesc, _stSp } = type;
  return [nId, stName, _bAutoBinding, bWithNatureDay, _bHasPendingSolution, stDesc, _stSp];
}
