/** Runs inside the interpreter. A company's script can use only this code and its inputs. */
import { CConfig } from "../../core/config.ts";
import type { KeyNode } from "../../core/config-node.ts";
import { isSerializedTree, makeTreeFromNode, serializedTreeKey } from "./tree-json.ts";

/** Returns a tree as JSON. Trees are transferred only when a script reads them, because some are large. */
type ReadTreeAsJson = (treeNumber: number) => string;

Object.assign(CConfig.prototype, {
  toJSON(this: CConfig) {
    return { [serializedTreeKey]: this.rootNode };
  },
});

const namesReadByScript = new Set<string>();
const { findValue } = CConfig.prototype;
CConfig.prototype.findValue = function (path, name) {
  namesReadByScript.add(name);
  return findValue.call(this, path, name);
};

/** Replaces the placeholders of trees by getters that load the tree at the first access. */
function reviveTrees(holder: object, fetch: ReadTreeAsJson): void {
  for (const [key, value] of Object.entries(holder)) {
    if (isSerializedTree<number>(value)) {
      const setTree = (tree: unknown) =>
        Object.defineProperty(holder, key, { value: tree, writable: true, enumerable: true, configurable: true });
      const getTree = () => {
        const tree = makeTreeFromNode(JSON.parse(fetch(value[serializedTreeKey])) as KeyNode);
        setTree(tree);
        return tree;
      };
      Object.defineProperty(holder, key, { get: getTree, set: setTree, enumerable: true, configurable: true });
    } else if (typeof value === "object" && value !== null) {
      reviveTrees(value, fetch);
    }
  }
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
export function run(script: string, names: string, args: string, returned: string, fetch: ReadTreeAsJson): string {
  const inputsByName = Object.assign(Object.create(null), JSON.parse(names)) as ScriptInputs;
  const namesOfInputsToReturn = JSON.parse(returned) as string[];
  const copiedInputLists = namesOfInputsToReturn.map((name) => copyListsOf(inputsByName[name]));
  reviveTrees(inputsByName, fetch);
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
    { value: scriptResult, isFunction, inputs: inputsToReturn, readNames: [...namesReadByScript] },
    (_, one) => (typeof one === "bigint" ? String(one) : one),
  );
}
