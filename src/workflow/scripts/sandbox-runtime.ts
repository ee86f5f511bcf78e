/** Runs inside the interpreter: this is all that a company's script can reach. */
import { CConfig } from "../../core/config.ts";
import type { KeyNode } from "../../core/config-node.ts";
import { isSerializedTree, parseTree, treeKey } from "./tree-json.ts";

/** Gives a tree as data, since many scripts never look at the large ones. */
type Fetch = (number: number) => string;

Object.assign(CConfig.prototype, {
  toJSON(this: CConfig) {
    return { [treeKey]: this.m_iKey };
  },
});

/** The names of the values at which the script has looked. */
const read = new Set<string>();
const looking = CConfig.prototype as unknown as { record(path: string, name: string): unknown };
const { record } = looking;
looking.record = function (path, name) {
  read.add(name);
  return record.call(this, path, name);
};

/** A tree is made when a script first reads it. */
function revive(holder: object, fetch: Fetch): void {
  for (const [key, value] of Object.entries(holder)) {
    if (isSerializedTree<number>(value)) {
      const place = (tree: unknown) =>
        Object.defineProperty(holder, key, { value: tree, writable: true, enumerable: true, configurable: true });
      const get = () => {
        const tree = parseTree(JSON.parse(fetch(value[treeKey])) as KeyNode);
        place(tree);
        return tree;
      };
      Object.defineProperty(holder, key, { get, set: place, enumerable: true, configurable: true });
    } else if (typeof value === "object" && value !== null) {
      revive(value, fetch);
    }
  }
}

/** Only outside of modules may a script see the members of an object as names. */
const runWith = new Function("with (arguments[0]) return eval(arguments[1])") as (
  names: object,
  code: string,
) => unknown;

type Named = Record<string, unknown>;
const listsIn = (value: unknown): [name: string, lines: unknown[]][] =>
  Object.entries(value ?? {}).flatMap(([name, list]) => (typeof list?.[0] === "object" ? [[name, [...list]]] : []));

/** Who looks for the cheapest line sorts them all: they keep their places. One that a script has made anew takes its place. */
function putBack(holder: Named | undefined, lists: ReturnType<typeof listsIn>): void {
  for (const [name, lines] of lists) {
    const left = holder?.[name];
    if (!Array.isArray(left)) continue;
    const own = new Set(lines);
    holder![name] = lines.map((line, place) => (place in left && !own.has(left[place]) ? left[place] : line));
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

export function run(script: string, given: string, args: string, back: string, fetch: Fetch): string {
  const names = Object.assign(Object.create(null), JSON.parse(given)) as Named;
  const wanted = JSON.parse(back) as string[];
  const lists = wanted.map((name) => listsIn(names[name]));
  revive(names, fetch);
  read.clear();
  let value = runWith(names, isExpression(script) ? `(${script}\n)` : script);
  const isFunction = typeof value === "function";
  const handed = JSON.parse(args) as string[] | null;
  if (isFunction && handed) value = (value as (...given: unknown[]) => unknown)(...handed.map((name) => names[name]));
  for (const [index, name] of wanted.entries()) putBack(names[name] as Named | undefined, lists[index]!);
  const inputs = Object.fromEntries(wanted.map((name) => [name, names[name]]));
  return JSON.stringify({ value, isFunction, inputs, readNames: [...read] }, (_, one) =>
    typeof one === "bigint" ? String(one) : one,
  );
}
