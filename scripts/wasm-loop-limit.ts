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
const loopCounterAddress = 8;

const sectionIds = { code: 10 };
const opcodes = { block: 0x02, loop: 0x03, if: 0x04, end: 0x0b };

/**
 * Writes an unsigned number as WebAssembly does: seven bits per byte, lowest first, with 128 added
 * to bytes that have a successor. 300 becomes 172, 2, because 300 = 44 + 2 * 128.
 */
const encodeNumber = (value: number): number[] =>
  value < 128 ? [value] : [(value % 128) + 128, ...encodeNumber(Math.floor(value / 128))];

const codeToPushZero = [0x41, 0];
/**
 * Loads 32 bits from address 0 plus the offset in the last byte. The 2 is the alignment as a power
 * of two, so 4 bytes.
 */
const codeToLoadCounter = [...codeToPushZero, 0x28, 2, loopCounterAddress];
const codeToStoreCounter = [0x36, 2, loopCounterAddress];
const codeToSubtractOne = [0x41, 1, 0x6b];
const codeToAbortIfZero = [0x45, opcodes.if, 0x40, 0x00, opcodes.end];
/**
 * The first zero stays on the stack below the new value, because a store takes its address from
 * there. Nothing is left on the stack at the end, so the sequence fits at the start of a loop.
 * With a counter of 3, two iterations pass and the third aborts.
 */
const codeToCountDown = [
  ...codeToPushZero,
  ...codeToLoadCounter,
  ...codeToSubtractOne,
  ...codeToStoreCounter,
  ...codeToLoadCounter,
  ...codeToAbortIfZero,
];

class ByteReader {
  readonly bytes: Uint8Array;
  position: number;
  constructor(bytes: Uint8Array, position = 0) {
    this.bytes = bytes;
    this.position = position;
  }
  readByte(): number {
    return this.bytes[this.position++]!;
  }
  /**
   * Reverses encodeNumber: 172, 2 gives 44 + 128 * 2 = 300. It is also used to step over signed
   * constants, where just the number of bytes read matters and the value is dropped.
   */
  readNumber(): number {
    const firstByte = this.readByte();
    return firstByte < 128 ? firstByte : firstByte - 128 + 128 * this.readNumber();
  }
  skipNumbers(count: number): void {
    for (let remainingCount = count; remainingCount > 0; remainingCount -= 1) this.readNumber();
  }
  skipBytes(count: number): void {
    this.position += count;
  }
}

/** Number of integer operands of an instruction. */
const countOperands = (code: number): number => {
  if ([opcodes.block, opcodes.loop, opcodes.if, 0x0c, 0x0d, 0x10, 0x41, 0x42, 0xd0, 0xd2].includes(code)) return 1;
  // An indirect call has a type and a table, and a load or store has an alignment and an offset.
  if (code === 0x11 || (code >= 0x28 && code <= 0x3e)) return 2;
  return (code >= 0x20 && code <= 0x26) || code === 0x3f || code === 0x40 ? 1 : 0;
};
/** Number of integer operands of the instructions that begin with 0xfc, by the number that follows it. */
const operandCountByExtendedOpcode = [0, 0, 0, 0, 0, 0, 0, 0, 2, 1, 2, 1, 2, 1, 2, 1, 1, 1];

/**
 * Moves the reader to the next instruction. This has to be exact: an operand byte of 3 taken for
 * an instruction would look like a loop, and code would be inserted in the middle of another
 * instruction. Float constants have a fixed size, and a branch table has one more label than its
 * count, the default. An unknown instruction throws, because its length can't be told.
 */
function skipOperands(reader: ByteReader, code: number): void {
  if (code === 0x43) reader.skipBytes(4);
  else if (code === 0x44) reader.skipBytes(8);
  else if (code === 0x0e) reader.skipNumbers(reader.readNumber() + 1);
  else if (code === 0x1c) reader.skipNumbers(reader.readNumber());
  else if (code === 0xfc) reader.skipNumbers(operandCountByExtendedOpcode[reader.readNumber()]!);
  else if (code > 0xd2 || (code >= 0x06 && code <= 0x0a) || code === 0x12 || code === 0x13)
    throw new Error(`Unknown WebAssembly instruction: ${code}`);
  else reader.skipNumbers(countOperands(code));
}

/**
 * Copies a function body and inserts the countdown into its loops. Local variables come first, in
 * groups of a count and a type, and must be passed before the instructions begin.
 */
function addLoopCounters(body: Uint8Array): Uint8Array {
  const bodyReader = new ByteReader(body);
  for (let localGroupCount = bodyReader.readNumber(); localGroupCount > 0; localGroupCount -= 1)
    bodyReader.skipNumbers(2);
  const bodyParts: Uint8Array[] = [];
  let copiedLength = 0;
  while (bodyReader.position < body.length) {
    const opcode = bodyReader.readByte();
    skipOperands(bodyReader, opcode);
    if (opcode !== opcodes.loop) continue;
    // The insertion point is behind the loop's block type, so the countdown runs on entry and
    // again after a branch back to the loop.
    bodyParts.push(body.subarray(copiedLength, bodyReader.position), Uint8Array.from(codeToCountDown));
    copiedLength = bodyReader.position;
  }
  return Buffer.concat([...bodyParts, body.subarray(copiedLength)]);
}

const prefixWithLength = (bytes: Uint8Array): Uint8Array =>
  Buffer.concat([Uint8Array.from(encodeNumber(bytes.length)), bytes]);

/**
 * The inserted code makes bodies longer, so their lengths are written anew. Number and order of
 * the functions stay, because calls refer to them by index.
 */
function addCountersToFunctions(code: Uint8Array): Uint8Array {
  const reader = new ByteReader(code);
  const functionCount = reader.readNumber();
  const bodies = Array.from({ length: functionCount }, () => {
    const length = reader.readNumber();
    reader.skipBytes(length);
    return prefixWithLength(addLoopCounters(code.subarray(reader.position - length, reader.position)));
  });
  return Buffer.concat([Uint8Array.from(encodeNumber(functionCount)), ...bodies]);
}

export function limitLoops(program: Uint8Array): Buffer {
  // The first 8 bytes are the file's signature and version. After them come sections, made up of
  // an id, a length and the content; just the code section's content changes.
  const reader = new ByteReader(program, 8);
  const sections = [program.subarray(0, 8)];
  while (reader.position < program.length) {
    const sectionId = reader.readByte();
    const length = reader.readNumber();
    const content = program.subarray(reader.position, reader.position + length);
    reader.skipBytes(length);
    sections.push(
      Uint8Array.of(sectionId),
      prefixWithLength(sectionId === sectionIds.code ? addCountersToFunctions(content) : content),
    );
  }
  return Buffer.concat(sections);
}

const importPrefix = "wasm-loop-limit:";
/**
 * The null character is the bundler's convention for ids that other plugins should leave alone. It
 * also keeps a resolved id from matching importPrefix again.
 */
const programIdPrefix = `\0${importPrefix}`;

/** Names of the original programs in this build. */
const replacedProgramNames = new Set<string>();

export const wasmLoopLimitPlugin: Plugin = {
  name: "wasm-loop-limit",
  enforce: "pre",
  // A later build in the same process, as when watching, must not look for programs of the one
  // before.
  buildStart: () => replacedProgramNames.clear(),
  async resolveId(id, importer) {
    if (!id.startsWith(importPrefix)) return null;
    const resolvedProgram = await this.resolve(id.slice(importPrefix.length), importer);
    // in tests, Node loads every path in node_modules itself, so encode it
    return resolvedProgram && programIdPrefix + encodeURIComponent(resolvedProgram.id);
  },
  async load(id) {
    if (!id.startsWith(programIdPrefix)) return null;
    const originalPath = decodeURIComponent(id.slice(programIdPrefix.length));
    const program = limitLoops(await readFile(originalPath));
    replacedProgramNames.add(basename(originalPath));
    // tests have no server for the file
    if (process.env.VITEST) return `export default "data:application/wasm;base64,${program.toString("base64")}";`;
    const folder = resolve("build/wasm-loop-limit");
    // Named by a hash of the changed program, so the same content gives the same file, and
    // different programs don't overwrite each other.
    const file = `${folder}/${createHash("sha256").update(program).digest("hex").slice(0, 16)}.wasm`;
    await mkdir(folder, { recursive: true });
    await writeFile(file, program);
    // The suffix makes Vite add the file to the build as an asset and export its address.
    return `export { default } from ${JSON.stringify(`${file}?url`)};`;
  },
  /** Removes the original program, which the package adds to the build. */
  generateBundle(_, bundle) {
    // Looks for the name the asset had before the build renamed it. Deleting the entry here,
    // before files are written, keeps it out of the output; if there is none, the build fails.
    for (const programName of replacedProgramNames) {
      const file = Object.values(bundle).find(
        (output) => output.type === "asset" && output.names.includes(programName),
      );
      if (!file) this.error(`The build has no ${programName} to remove`);
      delete bundle[file.fileName];
    }
  },
};
