import { models } from "../app/models.ts";
import { loadAllPeople } from "./mini-users.ts";
import { type ChoiceRow, MultiContentSelectField } from "./multi-content-select.ts";

/** Searches people of the company. Show `field` in a `PickPage`. */
export class PeopleSearch {
  readonly field: MultiContentSelectField;

  /** `fallbackRows` are offered if no name matches. */
  constructor(options: { placeHolder: string; chosen(userId: number): void; fallbackRows?(): ChoiceRow[] }) {
    this.field = new MultiContentSelectField({
      placeHolder: options.placeHolder,
      gstFields: ["FullId", "ID", "Name", "Alias", "Site", "SitePath", "Department", "DptPath", "_SP"],
      displayField: "Name",
      valueField: "ID",
      nSpFieldIndex: 8,
      isPeople: true,
      fnEveryListTapCb: (field) => options.chosen(Number(field.GetValue())),
      fnFilterCb: (matches) => {
        if (matches.length === 0) matches.push(...(options.fallbackRows?.() ?? []));
      },
    });
  }

  async openSearch(): Promise<void> {
    // show the people that are already known while the list loads
    this.field.setChoiceRows({ [Symbol.iterator]: () => models().GetUserMgr().iterateUserRows() });
    const peoplePromise = loadAllPeople();
    this.field.open(peoplePromise);
    if (await peoplePromise) this.field.refreshMatches();
  }

  /** Must be called if the choice opens another view: otherwise the field still shows the choice when the user returns. */
  clearSearch = (): void => this.field.ClearValue();
}
