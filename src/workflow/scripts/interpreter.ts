/**
 * Runs companies' formulas and scripts in QuickJS, a JavaScript interpreter in WebAssembly. They get plain data and copies
 * of config trees, have limited time and memory, and can't access the page.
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
import { callLocaleFunction, makePageObject } from "./page-functions.ts";
import { fromJsonResult, toJsonResult } from "./result-json.ts";
import sandboxRuntime from "./sandbox-runtime.ts?as-script";
import {
  type ScriptInputs,
  type ScriptResult,
  type ScriptRunner,
  type ScriptRunOptions,
  ScriptTimeout,
} from "./scripts.ts";
import { isSerializedTree, makeTreeFromNode, serializedTreeKey, TreesOnPage } from "./tree-json.ts";

/** Long enough for a slow phone to read a table of thousands of employees. */
const timeoutsMs = { formula: 500, script: 1000 };
const bytesPerMegabyte = 1024 * 1024;
/** The interpreter's own count of memory is rough; the size of the WebAssembly memory, in pages of 64 KB, is the hard limit. */
const memoryLimits = {
  heap: 8 * bytesPerMegabyte,
  stack: bytesPerMegabyte / 8,
  pages: { initial: 256, maximum: 1024 },
};
/**
 * The interpreter checks the time only between the steps of a script, but a single step, such as a search in a long text,
 * can take hours. So the loops of the interpreter itself are limited, too: this is about what a computer runs in a millisecond.
 */
const loopsPerMillisecond = 200_000;
/** An instance of the WebAssembly module. It can't be used any more after it was stopped within a step. */
class Engine {
  isEngineBroken = false;
  readonly module: QuickJSWASMModule;
  private readonly memory: WebAssembly.Memory;

  private constructor(module: QuickJSWASMModule, memory: WebAssembly.Memory) {
    this.module = module;
    this.memory = memory;
  }
  static async startEngine(program: WebAssembly.Module): Promise<Engine> {
    const memory = new WebAssembly.Memory(memoryLimits.pages);
    const memoryLimitedVariant = newVariant(variant, { wasmModule: program, wasmMemory: memory });
    return new Engine(await newQuickJSWASMModuleFromVariant(memoryLimitedVariant), memory);
  }

  /** The counter that scripts/wasm-loop-limit.ts adds to the WebAssembly code; 0 turns the limit off. */
  private set loopsLeft(count: number) {
    new Uint32Array(this.memory.buffer)[2] = count;
  }
  runWithTimeLimit<R>(timeout: number, run: () => R): R {
    this.loopsLeft = timeout * loopsPerMillisecond;
    try {
      return run();
    } catch (error) {
      if (!(error instanceof WebAssembly.RuntimeError)) throw error;
      this.isEngineBroken = true;
      throw new ScriptTimeout();
    } finally {
      this.loopsLeft = 0;
    }
  }
}

/** A JavaScript context. Creating one takes as long as a hundred formulas, so several formulas share it. */
class Interpreter {
  readonly engine: Engine;
  private readonly context: QuickJSContext;
  private readonly handleOfRunFunction: QuickJSHandle;
  /** Includes the trees of earlier scripts, which may have stored them in global variables. */
  private readonly treesInInputs = new TreesOnPage();

  constructor(engine: Engine) {
    this.engine = engine;
    const runtime = engine.module.newRuntime({
      memoryLimitBytes: memoryLimits.heap,
      maxStackSizeBytes: memoryLimits.stack,
    });
    const context = runtime.newContext({ ownedLifetimes: [runtime] });
    this.context = context;
    const readTable: TreesOnPage["readTable"] = (...args) => this.treesInInputs.readTable(...args);
    makePageObject(context, { readTable, callLocaleFunction }).consume((page) =>
      context.setProp(context.global, "page", page),
    );
    this.handleOfRunFunction = context.unwrapResult(context.evalCode(`${sandboxRuntime};program.run`));
  }

  run(script: string, inputs: ScriptInputs, args: unknown, returnInputs: unknown, timeout: number): string {
    const { context, engine, treesInInputs } = this;
    function toJsonInput(this: Record<string, unknown>, key: string): unknown {
      const input = this[key];
      return input instanceof CConfig
        ? { [serializedTreeKey]: treesInInputs.addKey(input.rootNode) }
        : toJsonResult(input);
    }
    const argumentTexts = [
      script,
      JSON.stringify(inputs, toJsonInput),
      JSON.stringify(args),
      JSON.stringify(returnInputs),
    ];
    const argumentHandles = argumentTexts.map((text) => context.newString(text));
    const deadline = Date.now() + timeout;
    let isStopped = false;
    context.runtime.setInterruptHandler(() => {
      isStopped = Date.now() > deadline;
      return isStopped;
    });
    try {
      return engine.runWithTimeLimit(timeout, () => {
        const result = context.callFunction(this.handleOfRunFunction, context.undefined, ...argumentHandles);
        return context.unwrapResult(result).consume((answer) => context.getString(answer));
      });
    } catch (error) {
      // the script has thrown a text instead of an error
      if (error instanceof Error && error.name === "QuickJSUnwrapError") error.name = "Error";
      throw isStopped ? new ScriptTimeout() : error;
    } finally {
      if (!engine.isEngineBroken) for (const argumentHandle of argumentHandles) argumentHandle.dispose();
    }
  }

  close(): void {
    if (this.engine.isEngineBroken) return;
    try {
      this.handleOfRunFunction.dispose();
      this.context.dispose();
    } catch {
      // freeing the objects of a script can fail, for example if they are nested too deeply
      this.engine.isEngineBroken = true;
    }
  }
}

/** Keeps a second engine ready, so that other scripts still run at once after one script has broken the first engine. */
class Engines {
  private readonly compiledProgram: WebAssembly.Module;
  private readyEngines: Engine[] = [];

  constructor(program: WebAssembly.Module) {
    this.compiledProgram = program;
  }
  async replaceBrokenEngines(): Promise<void> {
    this.readyEngines = this.readyEngines.filter(({ isEngineBroken }) => !isEngineBroken);
    while (this.readyEngines.length < 2) {
      await this.addEngine();
    }
  }
  private readonly addEngine = shareInFlight(async () => {
    this.readyEngines.push(await Engine.startEngine(this.compiledProgram));
  });
  get first(): Engine {
    if (this.readyEngines[0]?.isEngineBroken) this.replaceBrokenEngines().catch(rethrowLater);
    if (!this.readyEngines[0]) throw new ScriptTimeout(false);
    return this.readyEngines[0];
  }
}

function makeScriptRunner(engines: Engines): ScriptRunner {
  let currentInterpreter: Interpreter | undefined;
  const closeInterpreter = (which: Interpreter) => {
    if (currentInterpreter !== which) return;
    currentInterpreter = undefined;
    which.close();
  };

  /** Scripts that run in the same task share an interpreter. After the task it is closed, so their changes to it are lost. */
  function runScript<I extends ScriptInputs>(
    script: string,
    inputs: I,
    timeout: number,
    { args, returnInputs = [] }: ScriptRunOptions<I> = {},
  ) {
    const interpreter = currentInterpreter ?? new Interpreter(engines.first);
    if (!currentInterpreter) setTimeout(closeInterpreter, 0, interpreter);
    currentInterpreter = interpreter;
    try {
      const resultJson = interpreter.run(script, inputs, args ?? null, returnInputs, timeout);
      return JSON.parse(resultJson, (_, value) =>
        isSerializedTree<KeyNode>(value) ? makeTreeFromNode(value[serializedTreeKey]) : fromJsonResult(value),
      ) as ScriptResult<I>;
    } catch (error) {
      closeInterpreter(interpreter);
      throw error;
    }
  }

  return {
    evaluate: (formula, inputs) => runScript(formula, inputs, timeoutsMs.formula).value,
    run: (script, inputs, options) => runScript(script, inputs, timeoutsMs.script, options),
  };
}

const loadScriptEngines = once(async () => {
  // loads the file into the browser's cache with timeouts and retries, which `fetch` alone doesn't have
  await fetchClientText(programLocation);
  const response = await fetch(programLocation);
  const engines = new Engines(await WebAssembly.compile(await response.arrayBuffer()));
  return { engines, scripts: makeScriptRunner(engines) };
});

export async function loadInterpreter(): Promise<ScriptRunner> {
  const { engines, scripts } = await loadScriptEngines();
  await engines.replaceBrokenEngines();
  return scripts;
}
