/** The advanced query: conditions that a record fits or not. */
import type { CConfig } from "../src/core/config.ts";
import { Refusal } from "./area.ts";

type Comparable = string | number | readonly (string | number)[];
/** What each field of a query compares, by the field's id: a member of the record, or what is read from it. */
export type QueryFields<F> = Record<number, (keyof F & string) | ((record: F) => Comparable)>;

const wildcard = (pattern: string): RegExp =>
  new RegExp(
    `^${pattern
      .replace(/[.+^${}()|[\]\\]/g, "\\$&")
      .replace(/\*/g, ".*")
      .replace(/\?/g, ".")}$`,
    "is",
  );

function regular(pattern: string): RegExp {
  try {
    return new RegExp(pattern, "i");
  } catch {
    throw new Refusal("err.websvo.invalid_query", pattern, 400);
  }
}

const whole = /^-?\d+$/;

function difference(own: string | number, value: string): number {
  const text = String(own);
  const isNumeric = value.trim() !== "" && !Number.isNaN(Number(text)) && !Number.isNaN(Number(value));
  // ids have more digits than numbers keep
  const [a, b] = whole.test(text) && whole.test(value) ? [BigInt(text), BigInt(value)] : [Number(text), Number(value)];
  const [left, right] = isNumeric ? [a, b] : [text, value];
  return left === right ? 0 : left < right ? -1 : 1;
}

/** By the operators' numbers: =, !=, >, >=, <, <=, wildcard, regular expression, belongs to. */
const operators: ((own: string | number, value: string) => boolean)[] = [
  (own, value) => difference(own, value) === 0,
  (own, value) => difference(own, value) !== 0,
  (own, value) => difference(own, value) > 0,
  (own, value) => difference(own, value) >= 0,
  (own, value) => difference(own, value) < 0,
  (own, value) => difference(own, value) <= 0,
  (own, value) => wildcard(value).test(String(own)),
  (own, value) => regular(value).test(String(own)),
  (own, value) => value.split(",").includes(String(own)),
];

/** "Expr" holds a subkey a condition; "Conj" 0 joins it to those before it by "and", 1 by "or". */
export function fits<F>(fields: QueryFields<F>, query: CConfig, record: F): boolean {
  const conditions = query.ObtainSubkeyIfExist("Expr");
  return conditions.GetAllSubkeys(false).reduce((isFitting, key, index) => {
    // places in a record have texts as ids, which this server doesn't search by
    const field = fields[Number(conditions.ReadRawValue(key, "Field"))];
    const compare = operators[conditions.ReadDWord(key, "Oper")];
    if (!field || !compare) throw new Refusal("err.websvo.invalid_query", key, 400);
    const own = typeof field === "function" ? field(record) : (record[field] as Comparable);
    const isFit = [own].flat().some((one) => compare(one, conditions.ReadString(key, "Rhs")));
    if (index === 0) return isFit;
    return conditions.ReadDWord(key, "Conj") === 1 ? isFitting || isFit : isFitting && isFit;
  }, true);
}
