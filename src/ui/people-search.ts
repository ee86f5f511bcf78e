import { models } from "../app/models.ts";
import { readPeople } from "./mini-users.ts";
import { MultiContentSelectField, type PickRow } from "./multi-content-select.ts";

/** Finds somebody in the company; the view shows `field` in a `PickPage`. */
export class PeopleSearch {
  readonly field: MultiContentSelectField;

  /** `otherwise` has the rows to offer when nobody fits what was typed. */
  constructor(o: { placeHolder: string; chosen(user: number): void; otherwise?(): PickRow[] }) {
    this.field = new MultiContentSelectField({
      placeHolder: o.placeHolder,
      gstFields: ["FullId", "ID", "Name", "Alias", "Site", "SitePath", "Department", "DptPath", "_SP"],
      displayField: "Name",
      valueField: "ID",
      nSpFieldIndex: 8,
      isPeople: true,
      fnEveryListTapCb: (field) => o.chosen(Number(field.GetValue())),
      fnFilterCb: (matches) => {
        if (matches.length === 0) matches.push(...(o.otherwise?.() ?? []));
      },
    });
  }

  async open(): Promise<void> {
    // those who are known already show at once
    this.field.InitData({ [Symbol.iterator]: () => models().GetUserMgr().eachMiniUser() });
    const people = readPeople();
    this.field.open(people);
    if (await people) this.field.Renew();
  }

  /** For search fields whose choice leads elsewhere. */
  clear = (): void => this.field.ClearValue();
}
