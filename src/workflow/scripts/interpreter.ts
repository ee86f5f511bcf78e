/**
 * Runs the formulas and scripts of a company's schemes in an interpreter of its own: they get plain data and
 * copies of config trees, a moment of time and some memory, and nothing of the page.
 */

import programLocation from "wasm-loop-limit:@jitl/quickjs-wasmfile-release-sync/wasm";
import variant from "@jitl/quickjs-wasmfile-release-sync";
import {
  newQuickJSWASMModuleFromVariant,
  newVariant,
  type QuickJSContext,
  type QuickJSHandle,
  type QuickJSWASMModule,
} from "quickjs-emscripten-core";
import { fetchClientText } from "../../app/page.ts";
import { CConfig } from "../../core/config.ts";
import type { KeyNode } from "../../core/config-node.ts";
import { rethrowLater } from "../../core/rethrow.ts";
import { once, shareInFlight } from "../../core/shared-work.ts";
import sandboxRuntime from "./sandbox-runtime.ts?as-script";
import { type Inputs, type Outcome, type RunOptions, type Scripts, ScriptTimeout } from "./scripts.ts";
import { isSerializedTree, parseTree, treeKey } from "./tree-json.ts";

const patience = { formula: 200, script: 1000 };
const megabyte = 1024 * 1024;
/** The interpreter counts roughly; its whole memory, in pages of 64 KB, is the hard limit. */
const limits = { counted: 8 * megabyte, stack: megabyte / 8, pages: { initial: 256, maximum: 1024 } };
/**
 * The interpreter looks at the clock between two steps of a script, but one step may search or join texts for hours.
 * So the turns of its own loops are counted as well: about as many as a computer makes in a millisecond.
 */
const turnsPerMillisecond = 200_000;
/** Broken off in the middle of a step, it is of no use any more, and another one takes its place. */
class Engine {
  isBroken = false;
  readonly module: QuickJSWASMModule;
  private readonly memory: WebAssembly.Memory;

  private constructor(module: QuickJSWASMModule, memory: WebAssembly.Memory) {
    this.module = module;
    this.memory = memory;
  }
  static async start(program: WebAssembly.Module): Promise<Engine> {
    const memory = new WebAssembly.Memory(limits.pages);
    const bounded = newVariant(variant, { wasmModule: program, wasmMemory: memory });
    return new Engine(await newQuickJSWASMModuleFromVariant(bounded), memory);
  }

  /** Where the program counts, see scripts/wasm-loop-limit.ts; from 0 it goes on for ever. */
  private set turnsLeft(count: number) {
    new Uint32Array(this.memory.buffer)[2] = count;
  }
  within<R>(milliseconds: number, run: () => R): R {
    this.turnsLeft = milliseconds * turnsPerMillisecond;
    try {
      return run();
    } catch (error) {
      if (!(error instanceof WebAssembly.RuntimeError)) throw error;
      this.isBroken = true;
      throw new ScriptTimeout();
    } finally {
      this.turnsLeft = 0;
    }
  }
}

/** Starting one takes as long as a hundred formulas. */
class Interpreter {
  readonly engine: Engine;
  private readonly context: QuickJSContext;
  private readonly program: QuickJSHandle;

  constructor(engine: Engine) {
    this.engine = engine;
    const runtime = engine.module.newRuntime({ memoryLimitBytes: limits.counted, maxStackSizeBytes: limits.stack });
    this.context = runtime.newContext({ ownedLifetimes: [runtime] });
    this.program = this.context.unwrapResult(this.context.evalCode(`${sandboxRuntime};program.run`));
  }

  run(script: string, inputs: Inputs, args: unknown, back: unknown, time: number): string {
    const { context, engine } = this;
    const trees: CConfig[] = [];
    const plain = (_: string, value: unknown) =>
      value instanceof CConfig ? { [treeKey]: trees.push(value) - 1 } : value;
    const texts = [script, JSON.stringify(inputs, plain), JSON.stringify(args), JSON.stringify(back)];
    const fetch = context.newFunction("fetch", (number) =>
      context.newString(JSON.stringify(trees[context.getNumber(number)]?.m_iKey)),
    );
    const handles = [...texts.map((text) => context.newString(text)), fetch];
    const end = Date.now() + time;
    let isStopped = false;
    context.runtime.setInterruptHandler(() => {
      isStopped = Date.now() > end;
      return isStopped;
    });
    try {
      return engine.within(time, () => {
        const result = context.callFunction(this.program, context.undefined, ...handles);
        return context.unwrapResult(result).consume((answer) => context.getString(answer));
      });
    } catch (error) {
      throw isStopped ? new ScriptTimeout() : error;
    } finally {
      if (!engine.isBroken) for (const handle of handles) handle.dispose();
    }
  }

  close(): void {
    if (this.engine.isBroken) return;
    try {
      this.program.dispose();
      this.context.dispose();
    } catch {
      // what a script has left can be too much to be cleared away
      this.engine.isBroken = true;
    }
  }
}

/** There is one in reserve: when a script has broken the first, all others are still answered at once. */
class Engines {
  private readonly program: WebAssembly.Module;
  private ready: Engine[] = [];

  constructor(program: WebAssembly.Module) {
    this.program = program;
  }
  async fill(): Promise<void> {
    this.ready = this.ready.filter(({ isBroken }) => !isBroken);
    while (this.ready.length < 2) {
      await this.addOne();
    }
  }
  private readonly addOne = shareInFlight(async () => {
    this.ready.push(await Engine.start(this.program));
  });
  get first(): Engine {
    if (this.ready[0]?.isBroken) this.fill().catch(rethrowLater);
    if (!this.ready[0]) throw new ScriptTimeout(false);
    return this.ready[0];
  }
}

function scriptsOf(engines: Engines): Scripts {
  let open: Interpreter | undefined;
  const close = (which: Interpreter) => {
    if (open !== which) return;
    open = undefined;
    which.close();
  };

  /** The formulas of one pass share an interpreter; nothing that a script leaves in it lasts longer. */
  function run<I extends Inputs>(
    script: string,
    inputs: I,
    time: number,
    { args, returnInputs: back = [] }: RunOptions<I> = {},
  ) {
    const interpreter = open ?? new Interpreter(engines.first);
    if (!open) setTimeout(close, 0, interpreter);
    open = interpreter;
    try {
      const answer = interpreter.run(script, inputs, args ?? null, back, time);
      return JSON.parse(answer, (_, value) =>
        isSerializedTree<KeyNode>(value) ? parseTree(value[treeKey]) : value,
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

const load = once(async () => {
  // from the browser's cache: a connection that has died never answers
  await fetchClientText(programLocation);
  const answer = await fetch(programLocation);
  const engines = new Engines(await WebAssembly.compile(await answer.arrayBuffer()));
  return { engines, scripts: scriptsOf(engines) };
});

export async function loadInterpreter(): Promise<Scripts> {
  const { engines, scripts } = await load();
  await engines.fill();
  return scripts;
}
