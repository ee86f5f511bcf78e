import { lpk } from "../app/lpk.ts";
import { models } from "../app/models.ts";
import { loadMiniUsers } from "../discussion/mini-users.ts";
import { MultiContentSelectField } from "../ui/multi-content-select.ts";

interface Search {
  placeHolder: string;
  chosen(user: number): void;
  /** When no name fits, what was typed may be somebody's number. */
  byNumber?: boolean;
}

export class ContactSearch {
  readonly field: MultiContentSelectField;

  constructor({ placeHolder, chosen, byNumber = false }: Search) {
    this.field = new MultiContentSelectField({
      placeHolder,
      gstFields: ["FullId", "ID", "Name", "Alias", "Site", "SitePath", "Department", "DptPath", "_SP"],
      displayField: "Name",
      valueField: "ID",
      nSpFieldIndex: 8,
      fnEveryListTapCb: (field) => chosen(Number(field.GetValue())),
      fnFilterCb: (matches) => {
        const number = this.field.GetSearchRawValue().trim();
        const user =
          byNumber && matches.length === 0 && number !== "" && models().GetUserMgr().GetMiniUser(null, number);
        if (!user) return;
        const { nId, stName, stNumber, stAlias, nSite, stSitePath, stDepartment, stDptPath, stSp } = user;
        const shown = `${stName} [${stNumber}]`;
        matches.push([nId, nId, shown, stAlias, nSite, stSitePath, stDepartment, stDptPath, stSp]);
      },
    });
  }

  async open(): Promise<void> {
    this.field.open();
    this.field.SetListData(await loadMiniUsers(), true);
  }

  /** For search fields whose choice leads elsewhere. */
  clear = (): void => this.field.ClearValue();
}

export const contactSearch = (chosen: (user: number) => void): ContactSearch =>
  new ContactSearch({ placeHolder: lpk("im.Search Contact"), chosen });

export const auditSearch = (chosen: (user: number) => void): ContactSearch =>
  new ContactSearch({ placeHolder: lpk("Search the User you want to Audit"), chosen, byNumber: true });
