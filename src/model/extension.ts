import { CConfig } from "../core/config.ts";
import { type Columns, makeRecordClass, RecordBase, readColumns, type ValuesOf, writeColumns } from "../core/record.ts";
import { CBaseModel } from "../net/base-model.ts";

export interface RecordExtInfo {
  cfgExt: CConfig; // what business modules store with a user or a site
  cfgPermInfo: CConfig; // the logged-in user's rights on it
}

/** Base class for the data that one business module stores with a user or a site. */
export class Extension extends RecordBase {
  constructor(info: RecordExtInfo = { cfgExt: new CConfig(), cfgPermInfo: new CConfig() }) {
    super();
    this.Import(info);
  }

  Import({ cfgExt, cfgPermInfo }: RecordExtInfo): void {
    Object.assign(this, readColumns(this.columns, cfgExt));
    this.cfgPermInfo = cfgPermInfo;
  }

  Export({ cfgExt }: RecordExtInfo): void {
    writeColumns(this.columns, cfgExt, this);
  }
}

/** Returns an `Extension` class that has a member for each column. */
export const defineExtension = <const C extends Columns>(
  columns: C,
): (new (
  info?: RecordExtInfo,
) => ValuesOf<C> & Extension) => makeRecordClass(Extension, columns);

/** Holds the extension of the user or site that is open in a form. */
export abstract class ExtensionMgr<E extends Extension> extends CBaseModel {
  abstract recordClass: new (
    info?: RecordExtInfo,
  ) => E;
  private currentExtension: E | undefined;

  /** Reads the extension of the user or site that is opened now. */
  selectExtension = (info: RecordExtInfo): E => {
    this.currentExtension = this.readExtension(info);
    return this.currentExtension;
  };

  getSelectedExtension = (): E | undefined => this.currentExtension;

  readExtension = (info: RecordExtInfo): E => new this.recordClass(info);
}
