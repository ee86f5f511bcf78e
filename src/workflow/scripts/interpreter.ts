/**
 * Runs the formulas and scripts of a company's schemes in an interpreter of its own: they get plain data and
 * copies of config trees, a moment of time and some memory, and nothing of the page.
 */
import variant from "@jitl/quickjs-wasmfile-release-sync";
import wasmLocation from "@jitl/quickjs-wasmfile-release-sync/wasm?url";
import {
  newQuickJSWASMModuleFromVariant,
  newVariant,
  type QuickJSContext,
  type QuickJSHandle,
  type QuickJSWASMModule,
  shouldInterruptAfterDeadline,
} from "quickjs-emscripten-core";
import { CConfig } from "../../core/config.ts";
import type { KeyNode } from "../../core/config-node.ts";
import inside from "./inside.ts?as-script";
import type { Inputs, Outcome, RunOptions, Scripts } from "./scripts.ts";
import { isTree, treeFrom, treeMark } from "./travel.ts";

const patience = { formula: 200, script: 1000 };
const megabyte = 1024 * 1024;
/** The interpreter counts roughly; its whole memory, in pages of 64 KB, is the hard limit. */
const limits = { counted: 8 * megabyte, stack: megabyte / 8, pages: { initial: 256, maximum: 1024 } };

/** Starting one takes as long as a hundred formulas. */
class Interpreter {
  private readonly context: QuickJSContext;
  private readonly program: QuickJSHandle;

  constructor(engine: QuickJSWASMModule) {
    const runtime = engine.newRuntime({ memoryLimitBytes: limits.counted, maxStackSizeBytes: limits.stack });
    this.context = runtime.newContext({ ownedLifetimes: [runtime] });
    this.program = this.context.unwrapResult(this.context.evalCode(`${inside};program.run`));
  }

  run(script: string, inputs: Inputs, args: unknown, back: unknown, time: number): string {
    const { context } = this;
    const trees: CConfig[] = [];
    const plain = (_: string, value: unknown) =>
      value instanceof CConfig ? { [treeMark]: trees.push(value) - 1 } : value;
    const texts = [script, JSON.stringify(inputs, plain), JSON.stringify(args), JSON.stringify(back)];
    const fetch = context.newFunction("fetch", (number) =>
      context.newString(JSON.stringify(trees[context.getNumber(number)]?.m_iKey)),
    );
    const handles = [...texts.map((text) => context.newString(text)), fetch];
    context.runtime.setInterruptHandler(shouldInterruptAfterDeadline(Date.now() + time));
    try {
      const result = context.callFunction(this.program, context.undefined, ...handles);
      return context.unwrapResult(result).consume((answer) => context.getString(answer));
    } finally {
      for (const handle of handles) handle.dispose();
    }
  }

  close(): void {
    this.program.dispose();
    this.context.dispose();
  }
}

function scriptsOf(engine: QuickJSWASMModule): Scripts {
  let open: Interpreter | undefined;
  const close = (which: Interpreter) => {
    if (open !== which) return;
    open = undefined;
    which.close();
  };

  /** The formulas of one pass share an interpreter; nothing that a script leaves in it lasts longer. */
  function run<I extends Inputs>(script: string, inputs: I, time: number, { args, back = [] }: RunOptions<I> = {}) {
    const interpreter = open ?? new Interpreter(engine);
    if (!open) setTimeout(close, 0, interpreter);
    open = interpreter;
    try {
      const answer = interpreter.run(script, inputs, args ?? null, back, time);
      return JSON.parse(answer, (_, value) =>
        isTree<KeyNode>(value) ? treeFrom(value[treeMark]) : value,
      ) as Outcome<I>;
    } catch (error) {
      close(interpreter);
      throw error;
    }
  }

  return {
    evaluate: (formula, inputs) => run(formula, inputs, patience.formula).value,
    run: (script, inputs, options) => run(script, inputs, patience.script, options),
  };
}

let loading: Promise<Scripts> | undefined;

export function loadInterpreter(): Promise<Scripts> {
  const isInNode = typeof globalThis.process === "object";
  const place = isInNode ? {} : { wasmLocation };
  const bounded = newVariant(variant, { ...place, wasmMemory: new WebAssembly.Memory(limits.pages) });
  loading ??= newQuickJSWASMModuleFromVariant(bounded).then(scriptsOf, (error) => {
    // the connection may be back when the next form asks
    loading = undefined;
    throw error;
  });
  return loading;
}
