/** Runs inside the interpreter. A company's script can use only this code and its inputs. */
import { CConfig } from "../../core/config.ts";
import { extendBuiltInPrototypes } from "../../core/value-operations.ts";
import { replaceAll } from "../../core/values.ts";
import { makeLazyKey } from "./lazy-tree.ts";
import type { PageFunctions } from "./page-functions.ts";
import { fromJsonResult, toJsonResult, toLocalTimeText } from "./result-json.ts";
import { isSerializedTree, type KeyOnPage, serializedTreeKey } from "./tree-json.ts";

const { page } = globalThis as unknown as { page: PageFunctions };
// only this code can use them
Reflect.deleteProperty(globalThis, "page");

Object.assign(CConfig.prototype, {
  toJSON(this: CConfig) {
    return { [serializedTreeKey]: this.rootNode };
  },
});

const namesReadByScript = new Set<string>();
const { findValue } = CConfig.prototype;
CConfig.prototype.findValue = function (path, name) {
  namesReadByScript.add(String(name));
  return findValue.call(this, path, name);
};

// the desktop client has these functions: `date.Format("yyyy-MM-dd")`
extendBuiltInPrototypes();
Object.assign(String.prototype, {
  /** Unlike the language's own function, it uses a string as a regular expression, as on the desktop. */
  replaceAll(this: string, ...args: [pattern: string | RegExp, replacement: string, bIgnoreCase?: boolean]) {
    return replaceAll(this, ...args);
  },
});

/** The interpreter doesn't know languages: numbers, days and sorted names follow the page's functions. */
for (const [type, names] of [
  [Number, ["toLocaleString"]],
  [Date, ["toLocaleString", "toLocaleDateString", "toLocaleTimeString"]],
  [String, ["localeCompare"]],
] as const) {
  for (const name of names) {
    const callLocaleFunction = function (this: object, ...args: unknown[]) {
      return JSON.parse(page.callLocaleFunction(type.name, this.valueOf(), name, JSON.stringify(args)));
    };
    Object.defineProperty(type.prototype, name, { value: callLocaleFunction, writable: true, configurable: true });
  }
}

/** Scripts may still have calls of `console.log` from their development. These have no effect. */
Object.assign(globalThis, { console: new Proxy({}, { get: () => () => {} }) });

function toJsonValue(this: Record<string, unknown>, key: string, value: unknown): unknown {
  const original = this[key];
  if (original instanceof Date) return toLocalTimeText(original) || null;
  return typeof value === "bigint" ? String(value) : value;
}

/** `with` gives the script its inputs as variables. Modules can't use it, but `new Function` can. */
const runWithInputs = new Function("with (arguments[0]) return eval(arguments[1])") as (
  names: object,
  code: string,
) => unknown;

type ScriptInputs = Record<string, unknown>;
/** The lists of objects in an input, as copies in their current order. */
const copyListsOf = (input: unknown): [name: string, rows: unknown[]][] =>
  Object.entries(input ?? {}).flatMap(([name, list]) => (typeof list?.[0] === "object" ? [[name, [...list]]] : []));

/**
 * Restores the order of the lists: a script may sort the rows only to find the cheapest one. If it has replaced a row by a
 * new object, that takes the row's place.
 */
function restoreListOrder(input: ScriptInputs | undefined, lists: ReturnType<typeof copyListsOf>): void {
  for (const [name, rows] of lists) {
    const changedList = input?.[name];
    if (!Array.isArray(changedList)) continue;
    const originalRows = new Set(rows);
    input![name] = rows.map((row, index) =>
      index in changedList && !originalRows.has(changedList[index]) ? changedList[index] : row,
    );
  }
}

function isExpression(script: string): boolean {
  try {
    new Function(`return (${script}\n)`);
    return true;
  } catch {
    return false;
  }
}

/** `names`, `args` and `returned` are JSON: the inputs, the arguments of a function, and the inputs to return. */
export function run(script: string, names: string, args: string, returned: string): string {
  const inputsByName = Object.assign(
    Object.create(null),
    JSON.parse(names, (_, value) =>
      isSerializedTree<KeyOnPage>(value)
        ? new CConfig(makeLazyKey(value[serializedTreeKey], page.readTable))
        : fromJsonResult(value),
    ),
  ) as ScriptInputs;
  const namesOfInputsToReturn = JSON.parse(returned) as string[];
  const copiedInputLists = namesOfInputsToReturn.map((name) => copyListsOf(inputsByName[name]));
  namesReadByScript.clear();
  let scriptResult = runWithInputs(inputsByName, isExpression(script) ? `(${script}\n)` : script);
  const isFunction = typeof scriptResult === "function";
  const argumentNames = JSON.parse(args) as string[] | null;
  if (isFunction && argumentNames) {
    scriptResult = (scriptResult as (...given: unknown[]) => unknown)(
      ...argumentNames.map((name) => inputsByName[name]),
    );
  }
  for (const [index, name] of namesOfInputsToReturn.entries())
    restoreListOrder(inputsByName[name] as ScriptInputs | undefined, copiedInputLists[index]!);
  const inputsToReturn = Object.fromEntries(namesOfInputsToReturn.map((name) => [name, inputsByName[name]]));
  return JSON.stringify(
    { value: toJsonResult(scriptResult), isFunction, inputs: inputsToReturn, readNames: [...namesReadByScript] },
    toJsonValue,
  );
}
