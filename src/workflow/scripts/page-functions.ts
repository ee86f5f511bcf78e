/** The functions of the page that code in the interpreter can call. Their arguments are plain values, and their results texts. */
import type { QuickJSContext, QuickJSHandle } from "quickjs-emscripten-core";
import type { TreesOnPage } from "./tree-json.ts";

export interface PageFunctions {
  /** See `TreesOnPage`. */
  readTable: TreesOnPage["readTable"];
  /** Calls a function such as `toLocaleString` of a number, text or date. `args` and the result are JSON. */
  callLocaleFunction(type: string, value: unknown, name: string, args: string): string;
}

export function callLocaleFunction(type: string, value: unknown, name: string, args: string): string {
  const receiver = (type === "Date" ? new Date(value as number) : value) as Record<
    string,
    (...args: unknown[]) => unknown
  >;
  // JSON has no undefined
  return JSON.stringify(receiver[name]!(...(JSON.parse(args) as unknown[]).map((one) => one ?? undefined)));
}

export function makePageObject(context: QuickJSContext, functions: PageFunctions): QuickJSHandle {
  const page = context.newObject();
  for (const [name, run] of Object.entries(functions) as [string, (...args: unknown[]) => string | undefined][]) {
    const callFunction = (...args: QuickJSHandle[]) => {
      const result = run(...args.map((one) => context.dump(one) as unknown));
      return result === undefined ? context.undefined : context.newString(result);
    };
    context.newFunction(name, callFunction).consume((handle) => context.setProp(page, name, handle));
  }
  return page;
}
