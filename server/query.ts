/** The advanced query: checks whether a record matches its conditions. */
import type { CConfig } from "../src/core/config.ts";
import { Refusal } from "./routes.ts";

type ComparableValue = string | number | readonly (string | number)[];
/** Fields of a query by their ids: a member of the record, or a function that returns the value to compare. */
export type QueryFields<F> = Record<number, (keyof F & string) | ((record: F) => ComparableValue)>;

const wildcardToRegExp = (pattern: string): RegExp =>
  new RegExp(
    `^${pattern
      .replace(/[.+^${}()|[\]\\]/g, "\\$&")
      .replace(/\*/g, ".*")
      .replace(/\?/g, ".")}$`,
    "is",
  );

function parseRegExp(pattern: string): RegExp {
  try {
    return new RegExp(pattern, "i");
  } catch {
    throw new Refusal("err.websvo.invalid_query", pattern, 400);
  }
}

const integerPattern = /^-?\d+$/;

function compareValues(recordValue: string | number, value: string): number {
  const recordText = String(recordValue);
  const isNumeric = value.trim() !== "" && !Number.isNaN(Number(recordText)) && !Number.isNaN(Number(value));
  // 64-bit ids don't fit into a number
  const [a, b] =
    integerPattern.test(recordText) && integerPattern.test(value)
      ? [BigInt(recordText), BigInt(value)]
      : [Number(recordText), Number(value)];
  const [left, right] = isNumeric ? [a, b] : [recordText, value];
  return left === right ? 0 : left < right ? -1 : 1;
}

/** Operators by their number: =, !=, >, >=, <, <=, wildcard, regular expression, one of a list. */
const operators: ((recordValue: string | number, value: string) => boolean)[] = [
  (recordValue, value) => compareValues(recordValue, value) === 0,
  (recordValue, value) => compareValues(recordValue, value) !== 0,
  (recordValue, value) => compareValues(recordValue, value) > 0,
  (recordValue, value) => compareValues(recordValue, value) >= 0,
  (recordValue, value) => compareValues(recordValue, value) < 0,
  (recordValue, value) => compareValues(recordValue, value) <= 0,
  (recordValue, value) => wildcardToRegExp(value).test(String(recordValue)),
  (recordValue, value) => parseRegExp(value).test(String(recordValue)),
  (recordValue, value) => value.split(",").includes(String(recordValue)),
];

/** Each subkey of "Expr" is a condition. Its "Conj" combines it with the conditions before it: 0 is "and", 1 is "or". */
export function matchesQuery<F>(fields: QueryFields<F>, query: CConfig, record: F): boolean {
  const conditions = query.getSubkeyOrEmpty("Expr");
  return conditions.listSubkeyNames(false).reduce((isMatch, key, index) => {
    // some fields have texts as ids; the practice server can't search by these
    const field = fields[Number(conditions.ReadRawValue(key, "Field"))];
    const operator = operators[conditions.ReadDWord(key, "Oper")];
    if (!field || !operator) throw new Refusal("err.websvo.invalid_query", key, 400);
    const recordValue = typeof field === "function" ? field(record) : (record[field] as ComparableValue);
    const isConditionMet = [recordValue].flat().some((one) => operator(one, conditions.ReadString(key, "Rhs")));
    if (index === 0) return isConditionMet;
    return conditions.ReadDWord(key, "Conj") === 1 ? isMatch || isConditionMet : isMatch && isConditionMet;
  }, true);
}
