/** Runs inside the interpreter: this is all that a company's script can reach. */
import { CConfig } from "../../core/config.ts";
import type { KeyNode } from "../../core/config-node.ts";
import { isTree, treeFrom, treeMark } from "./travel.ts";

/** Gives a tree as data, since many scripts never look at the large ones. */
type Fetch = (number: number) => string;

Object.assign(CConfig.prototype, {
  toJSON(this: CConfig) {
    return { [treeMark]: this.m_iKey };
  },
});

/** A tree is made when a script first reads it. */
function revive(holder: object, fetch: Fetch): void {
  for (const [key, value] of Object.entries(holder)) {
    if (isTree<number>(value)) {
      const place = (tree: unknown) =>
        Object.defineProperty(holder, key, { value: tree, writable: true, enumerable: true, configurable: true });
      const get = () => {
        const tree = treeFrom(JSON.parse(fetch(value[treeMark])) as KeyNode);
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

function isExpression(script: string): boolean {
  try {
    new Function(`return (${script}\n)`);
    return true;
  } catch {
    return false;
  }
}

export function run(script: string, given: string, args: string, back: string, fetch: Fetch): string {
  const names = Object.assign(Object.create(null), JSON.parse(given)) as Record<string, unknown>;
  revive(names, fetch);
  let value = runWith(names, isExpression(script) ? `(${script}\n)` : script);
  const isFunction = typeof value === "function";
  const handed = JSON.parse(args) as string[] | null;
  if (isFunction && handed) value = (value as (...given: unknown[]) => unknown)(...handed.map((name) => names[name]));
  const left = Object.fromEntries((JSON.parse(back) as string[]).map((name) => [name, names[name]]));
  return JSON.stringify({ value, isFunction, left }, (_, one) => (typeof one === "bigint" ? String(one) : one));
}
