/**
 * Evaluates the formulas of a company's schemes in an interpreter of its own: they get plain data,
 * a moment of time, and nothing of the page.
 */
import variant from "@jitl/quickjs-wasmfile-release-sync";
import wasmLocation from "@jitl/quickjs-wasmfile-release-sync/wasm?url";
import {
  newQuickJSWASMModuleFromVariant,
  newVariant,
  type QuickJSWASMModule,
  shouldInterruptAfterDeadline,
} from "quickjs-emscripten-core";
import { CConfig } from "../core/config.ts";

const patience = 100;
const memory = 8 * 1024 * 1024;

/** Config trees travel as data and can be read inside as they are outside. */
const prelude = `
const tree = (data) => {
  const at = (path) => String(path).toLowerCase().split("\\\\").filter(Boolean)
    .reduce((key, name) => key && key.keys[name], data);
  const read = (none) => (path, name, otherwise = none) => {
    const value = at(path)?.values[String(name).toLowerCase()];
    return value === undefined ? otherwise : value;
  };
  return { ReadString: read(""), ReadDWord: read(0), ReadQWord: read("0"), ReadDouble: read(0), ReadBool: read(false),
    ReadVStr: read([]), ReadRawValue: read(""), IsSubkeyExist: (path) => at(path) !== undefined,
    IsValueExist: (path, name) => at(path)?.values[String(name).toLowerCase()] !== undefined };
};
const revive = (value) => {
  if (value === null || typeof value !== "object") return value;
  if (value.isTree) return tree(value);
  for (const key of Object.keys(value)) value[key] = revive(value[key]);
  return value;
};
`;

interface TreeData {
  isTree: true;
  values: Record<string, unknown>;
  keys: Record<string, TreeData>;
}

function dataOf(tree: CConfig): TreeData {
  const data: TreeData = { isTree: true, values: Object.create(null), keys: Object.create(null) };
  for (const { stValue } of tree.GetAllValues(false))
    data.values[stValue.toLowerCase()] = tree.ReadRawValue("", stValue);
  for (const name of tree.GetAllSubkeys(false)) data.keys[name.toLowerCase()] = dataOf(tree.ObtainSubkey(name));
  return data;
}

const plain = (_: string, value: unknown): unknown => (value instanceof CConfig ? dataOf(value) : value);

export type Evaluate = (expression: string, inputs: Record<string, unknown>) => unknown;

function evaluateWith(engine: QuickJSWASMModule): Evaluate {
  return (expression, inputs) => {
    const runtime = engine.newRuntime({ memoryLimitBytes: memory });
    runtime.setInterruptHandler(shouldInterruptAfterDeadline(Date.now() + patience));
    const context = runtime.newContext();
    try {
      const names = Object.keys(inputs);
      const given = JSON.stringify(JSON.stringify(inputs, plain));
      const code = `${prelude}(({ ${names.join(", ")} }) => (${expression}\n))(revive(JSON.parse(${given})))`;
      const result = context.evalCode(code);
      const value = context.unwrapResult(result);
      const answer = context.dump(value) as unknown;
      value.dispose();
      return answer;
    } finally {
      context.dispose();
      runtime.dispose();
    }
  };
}

let loading: Promise<Evaluate> | undefined;

/** The interpreter is loaded when the first form needs it. A formula that fails throws. */
export function loadFormulas(): Promise<Evaluate> {
  const isInNode = typeof globalThis.process === "object";
  loading ??= newQuickJSWASMModuleFromVariant(isInNode ? variant : newVariant(variant, { wasmLocation })).then(
    evaluateWith,
    (error) => {
      // the connection may be back when the next form asks
      loading = undefined;
      throw error;
    },
  );
  return loading;
}
