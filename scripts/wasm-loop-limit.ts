/**
 * Adds a loop limit to WebAssembly programs: `import location from "wasm-loop-limit:./engine.wasm"` gives the address of the
 * changed program. Each loop iteration decreases a counter in the program's memory, and the program aborts when it reaches
 * 0. This limits how long a call can run.
 */
import { createHash } from "node:crypto";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { basename, resolve } from "node:path";
import type { Plugin } from "vite";

/** Address of the 32-bit counter. Compiled programs don't use the first kilobyte of their memory. */
const counterAt = 8;

const section = { code: 10 };
const op = { block: 0x02, loop: 0x03, if: 0x04, end: 0x0b };

const number = (value: number): number[] =>
  value < 128 ? [value] : [(value % 128) + 128, ...number(Math.floor(value / 128))];

const zero = [0x41, 0];
const load = [...zero, 0x28, 2, counterAt];
/** Instructions for: counter -= 1; if (counter === 0) abort; */
const countDown = [...zero, ...load, 0x41, 1, 0x6b, 0x36, 2, counterAt, ...load, 0x45, op.if, 0x40, 0x00, op.end];

class Reader {
  readonly bytes: Uint8Array;
  at: number;
  constructor(bytes: Uint8Array, at = 0) {
    this.bytes = bytes;
    this.at = at;
  }
  byte(): number {
    return this.bytes[this.at++]!;
  }
  number(): number {
    const byte = this.byte();
    return byte < 128 ? byte : byte - 128 + 128 * this.number();
  }
  numbers(count: number): void {
    for (let left = count; left > 0; left -= 1) this.number();
  }
  skip(count: number): void {
    this.at += count;
  }
}

/** Number of integer operands of an instruction. */
const operandCount = (code: number): number => {
  if ([op.block, op.loop, op.if, 0x0c, 0x0d, 0x10, 0x41, 0x42, 0xd0, 0xd2].includes(code)) return 1;
  if (code === 0x11 || (code >= 0x28 && code <= 0x3e)) return 2;
  return (code >= 0x20 && code <= 0x26) || code === 0x3f || code === 0x40 ? 1 : 0;
};
/** Number of integer operands of the instructions that begin with 0xfc, by the number that follows it. */
const longOperandCounts = [0, 0, 0, 0, 0, 0, 0, 0, 2, 1, 2, 1, 2, 1, 2, 1, 1, 1];

function skipOperands(reader: Reader, code: number): void {
  if (code === 0x43) reader.skip(4);
  else if (code === 0x44) reader.skip(8);
  else if (code === 0x0e) reader.numbers(reader.number() + 1);
  else if (code === 0x1c) reader.numbers(reader.number());
  else if (code === 0xfc) reader.numbers(longOperandCounts[reader.number()]!);
  else if (code > 0xd2 || (code >= 0x06 && code <= 0x0a) || code === 0x12 || code === 0x13)
    throw new Error(`Unknown WebAssembly instruction: ${code}`);
  else reader.numbers(operandCount(code));
}

function addCounters(body: Uint8Array): Uint8Array {
  const reader = new Reader(body);
  for (let groups = reader.number(); groups > 0; groups -= 1) reader.numbers(2);
  const parts: Uint8Array[] = [];
  let done = 0;
  while (reader.at < body.length) {
    const code = reader.byte();
    skipOperands(reader, code);
    if (code !== op.loop) continue;
    parts.push(body.subarray(done, reader.at), Uint8Array.from(countDown));
    done = reader.at;
  }
  return Buffer.concat([...parts, body.subarray(done)]);
}

const withLength = (bytes: Uint8Array): Uint8Array => Buffer.concat([Uint8Array.from(number(bytes.length)), bytes]);

function addCountersToAll(code: Uint8Array): Uint8Array {
  const reader = new Reader(code);
  const total = reader.number();
  const bodies = Array.from({ length: total }, () => {
    const length = reader.number();
    reader.skip(length);
    return withLength(addCounters(code.subarray(reader.at - length, reader.at)));
  });
  return Buffer.concat([Uint8Array.from(number(total)), ...bodies]);
}

export function limitLoops(program: Uint8Array): Buffer {
  const reader = new Reader(program, 8);
  const parts = [program.subarray(0, 8)];
  while (reader.at < program.length) {
    const kind = reader.byte();
    const length = reader.number();
    const content = program.subarray(reader.at, reader.at + length);
    reader.skip(length);
    parts.push(Uint8Array.of(kind), withLength(kind === section.code ? addCountersToAll(content) : content));
  }
  return Buffer.concat(parts);
}

const prefix = "wasm-loop-limit:";
const own = `\0${prefix}`;

/** Names of the original programs in this build. */
const replaced = new Set<string>();

export const wasmLoopLimit: Plugin = {
  name: "wasm-loop-limit",
  enforce: "pre",
  buildStart: () => replaced.clear(),
  async resolveId(id, importer) {
    if (!id.startsWith(prefix)) return null;
    const found = await this.resolve(id.slice(prefix.length), importer);
    // in tests, Node loads every path in node_modules itself, so encode it
    return found && own + encodeURIComponent(found.id);
  },
  async load(id) {
    if (!id.startsWith(own)) return null;
    const original = decodeURIComponent(id.slice(own.length));
    const program = limitLoops(await readFile(original));
    replaced.add(basename(original));
    // tests have no server for the file
    if (process.env.VITEST) return `export default "data:application/wasm;base64,${program.toString("base64")}";`;
    const folder = resolve("build/wasm-loop-limit");
    const file = `${folder}/${createHash("sha256").update(program).digest("hex").slice(0, 16)}.wasm`;
    await mkdir(folder, { recursive: true });
    await writeFile(file, program);
    return `export { default } from ${JSON.stringify(`${file}?url`)};`;
  },
  /** Removes the original program, which the package adds to the build. */
  generateBundle(_, bundle) {
    for (const program of replaced) {
      const file = Object.values(bundle).find((one) => one.type === "asset" && one.names.includes(program));
      if (!file) this.error(`The build has no ${program} to remove`);
      delete bundle[file.fileName];
    }
  },
};
