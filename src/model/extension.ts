import { CConfig } from "../core/config.ts";
import { type Columns, type Fields, readColumns, writeColumns } from "../core/record.ts";
import { CBaseModel } from "../net/base-model.ts";

/** What business modules keep of a user or a site: their sections and the rights on them. */
export interface RecordExtInfo {
  cfgExt: CConfig;
  cfgPermInfo: CConfig;
}

/** Takes methods and getters, never fields: those are set after the reading and would wipe it. */
export class Extension {
  declare cfgPermInfo: CConfig;

  constructor(info: RecordExtInfo = { cfgExt: new CConfig(), cfgPermInfo: new CConfig() }) {
    this.Import(info);
  }

  Import({ cfgExt, cfgPermInfo }: RecordExtInfo): void {
    Object.assign(this, readColumns(this.columns, cfgExt));
    this.cfgPermInfo = cfgPermInfo;
  }

  Export({ cfgExt }: RecordExtInfo): void {
    writeColumns(this.columns, cfgExt, this);
  }

  protected get columns(): Columns {
    return {};
  }

  protected may(section: string, bits: number): boolean {
    return (this.cfgPermInfo.ReadDWord("", section) & bits) !== 0;
  }
}

export function extension<const C extends Columns>(columns: C): new (info?: RecordExtInfo) => Fields<C> & Extension {
  class Made extends Extension {
    protected override get columns(): Columns {
      return columns;
    }
  }
  return Made as never;
}

/** Keeps the extension of the user or site that a form works on. */
export abstract class ExtensionMgr<E extends Extension> extends CBaseModel {
  abstract record: new (
    info?: RecordExtInfo,
  ) => E;
  private own: E | undefined;

  protected set = (info: RecordExtInfo): E => {
    this.own = this.create(info);
    return this.own;
  };

  protected get = (): E | undefined => this.own;

  protected create = (info: RecordExtInfo): E => new this.record(info);
}
