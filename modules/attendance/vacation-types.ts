import { SettingTable } from "#client";
import { type CConfig, dword, type Id } from "#records";
import { CPartVacationType, CVacationType } from "./records.ts";
import type { CUserExt } from "./user-sections.ts";

type Row = [id: number, name: string, auto: boolean, natureDay: boolean, pending: boolean, desc: string, sp: string];

/** The kinds of leave. The server grants them; the client knows which one may be asked for now. */
export class CVacationTypeMgr extends SettingTable<CPartVacationType, CVacationType> {
  path = "HR/AM/VA/Type";
  row = CPartVacationType;
  record = CVacationType;
  /** As they last came for one employee. */
  private readonly ofOthers = new Map<number, CPartVacationType>();

  RefreshVacationTbl = (tree: CConfig, bWithContent?: boolean) => this.refill(tree, bWithContent);
  /** By id, with gaps. */
  GetVaTypes(): CPartVacationType[] {
    const table: CPartVacationType[] = [];
    for (const type of this.all()) table[type.nId] = type;
    return table;
  }

  override GetEntityById(id: Id): CPartVacationType | null {
    return super.GetEntityById(id) ?? this.GetAsUIDCacheEntityById(id);
  }
  GetAsUIDCacheEntityById = (id: Id): CPartVacationType | null => this.ofOthers.get(Number(id)) ?? null;

  GetComboInfo(bAddNone = false): (Row | [number, string, string])[] {
    const rows = this.live().map((type): Row => {
      const { nId, stName, _bAutoBinding, bWithNatureDay, _bHasPendingSolution, stDesc, _stSp } = type;
      return [nId, stName, _bAutoBinding, bWithNatureDay, _bHasPendingSolution, stDesc, _stSp];
    });
    return bAddNone ? [...rows, [0, this.GetNameById(0), ""]] : rows;
  }

  /** The types as they apply to one employee. */
  RetriveListByUID = this.request(
    "POST RetriveList",
    dword("As UID"),
    (answer) => {
      const content = answer.ObtainSubkeyIfExist("Content");
      const types = content.GetAllSubkeys(false).map((id) => new CPartVacationType(id, content.ObtainSubkey(id)));
      for (const type of types) this.ofOthers.set(type.nId, type);
      return types;
    },
    [] as CPartVacationType[],
  );

  /** false while a type that comes first has something left; types may point at each other in a circle. */
  CanUse(id: Id, user: CUserExt): boolean {
    const passed = new Set<number>();
    let type = super.GetEntityById(id);
    while (type?.nPrecursor && !passed.has(type.nPrecursor)) {
      if (user.hasLeft(type.nPrecursor)) return false;
      passed.add(type.nPrecursor);
      type = super.GetEntityById(type.nPrecursor);
    }
    return true;
  }
}
