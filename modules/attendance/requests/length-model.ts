/** Lengths as other code reads them in the records of a request: their minutes, the hours of their day, their text. */
import type { CConfig } from "#records";
import type { Length } from "./length.ts";

interface Model {
  _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined;
}

/** `class CWftLeave extends readableLengths(formModel(sections))` */
export function readableLengths<M extends object>(model: new (form?: CConfig) => M): new (form?: CConfig) => M {
  const Base = model as unknown as new (form?: CConfig) => Model;
  class Readable extends Base {
    override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
      const [, shown] = /^st(\w+?)(?:SaveRawValue|SV)Txt$/.exec(property) ?? [];
      if (shown) return super._ReadProperty(record, `st${shown}SRV`, otherwise);
      const [, name, part] = /^n(\w+?)(DayLen|SaveValue|SV|Value)$/.exec(property) ?? [];
      const length = name ? super._ReadProperty<Length | null>(record, `n${name}`) : undefined;
      if (length === undefined) return super._ReadProperty(record, property, otherwise);
      return (part === "DayLen" ? (length?.dayLength ?? 8) : (length?.minutes ?? 0)) as T;
    }
  }
  return Readable as never;
}
