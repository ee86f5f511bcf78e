/** Type-checks the code samples in the documents. */
import { readFile } from "node:fs/promises";
import { resolve } from "node:path";
import ts from "typescript";

const documents = ["blocks", "modules", "practice", "records", "requests"].map((name) => `docs/${name}.md`);
/** Modules from which a sample may use names without importing them. The first one that exports the name is used. */
const importableModules = ["../../docs/sample-context.ts", "#records", "#client", "#forms", "vue"];
/**
 * Nothing is written here. The folder only decides how relative imports resolve, so its depth must
 * fit `../../docs/sample-context.ts` above.
 */
const samplesFolder = resolve("modules/samples");

interface CodeSample {
  /** Path of a file that exists only in memory. It lies in a module's folder, so that imports work as in a module. */
  path: string;
  /**
   * The text as it stands in the document, before it is completed and gets imports.
   */
  code: string;
  document: string;
  /**
   * Line of the sample's first code line in the document, counted from 1.
   */
  line: number;
}

async function readSamples(document: string): Promise<CodeSample[]> {
  const text = await readFile(document, "utf8");
  // Only blocks that open with exactly "ts" after the fence are checked; others are ignored.
  return [...text.matchAll(/^```ts\n([\s\S]*?)^```$/gm)].map(({ 1: code = "", index }) => {
    const line = text.slice(0, index).split("\n").length + 1;
    return { path: `${samplesFolder}/${document.replace(/\W/g, "-")}-${line}.ts`, code, document, line };
  });
}

/** Completes samples that show only the rules or events of a request type. */
const completeSample = (code: string): string =>
  /^(?:rules|events): /.test(code) ? `defineRequestType({ id: 1, title: "", model: SampleForm, ${code}});` : code;

const readCompilerOptions = (): ts.CompilerOptions => {
  const { config } = ts.readConfigFile("tsconfig.json", ts.sys.readFile);
  // The added imports don't mark types with `type`, which `verbatimModuleSyntax` would report as
  // errors.
  return { ...ts.parseJsonConfigFileContent(config, ts.sys, ".").options, verbatimModuleSyntax: false };
};

/** A compiler host with additional files that exist only in memory. */
function makeCompilerHost(files: Map<string, string>): ts.CompilerHost {
  const host = ts.createCompilerHost(readCompilerOptions());
  // Keeps the original functions before they are replaced below. The replacements fall back on
  // them for files on disk and would call themselves otherwise.
  const { fileExists, readFile: read, getSourceFile } = host;
  const readMemoryFile = (path: string) => files.get(resolve(path));
  // Compares with undefined, because an empty text is still an existing file.
  host.fileExists = (path) => readMemoryFile(path) !== undefined || fileExists(path);
  host.readFile = (path) => readMemoryFile(path) ?? read(path);
  host.getSourceFile = (path, version, ...rest) => {
    const text = readMemoryFile(path);
    return text === undefined ? getSourceFile(path, version, ...rest) : ts.createSourceFile(path, text, version, true);
  };
  return host;
}

/**
 * Works only for a file that consists of `export ... from` statements, like the one made in
 * `checkDocSamples`: the cast below relies on it.
 */
function findExportedNames(program: ts.Program, file: string): Map<string, string> {
  const moduleByExportedName = new Map<string, string>();
  const checker = program.getTypeChecker();
  for (const statement of program.getSourceFile(file)!.statements) {
    const moduleSpecifier = (statement as ts.ExportDeclaration).moduleSpecifier as ts.StringLiteral;
    for (const { name } of checker.getExportsOfModule(checker.getSymbolAtLocation(moduleSpecifier)!)) {
      // Keeps the first module for a name, so the order of `importableModules` decides between
      // modules that export the same one.
      if (!moduleByExportedName.has(name)) moduleByExportedName.set(name, moduleSpecifier.text);
    }
  }
  return moduleByExportedName;
}

/** Adds imports for the names that a sample uses, on one line before it. */
function addImports(code: string, moduleByExportedName: Map<string, string>): string {
  // The last argument sets the `parent` of each node, which `visit` needs.
  const file = ts.createSourceFile("sample.ts", code, ts.ScriptTarget.ES2022, true);
  const usedNames = new Set<string>();
  const declaredNames = new Set<string>();
  const visit = (node: ts.Node): void => {
    if (ts.isIdentifier(node)) {
      const { parent } = node;
      // In `a.b` the parser also calls `b` the name of its parent, but nothing is declared there.
      const isDeclared = "name" in parent && parent.name === node && !ts.isPropertyAccessExpression(parent);
      if (isDeclared && !ts.isPropertyAssignment(parent) && !ts.isShorthandPropertyAssignment(parent)) {
        // Members of a class are reached through an object, so they don't hide an exported name.
        if (!ts.isPropertyDeclaration(parent) && !ts.isMethodDeclaration(parent)) declaredNames.add(node.text);
      } else if (!("name" in parent && parent.name === node) || ts.isShorthandPropertyAssignment(parent)) {
        // For `f({ x: y, z })` this collects `f`, `y` and `z`, but not the property name `x`. In
        // `a.b` only `a` counts.
        usedNames.add(node.text);
      }
    }
    node.forEachChild(visit);
  };
  visit(file);
  // Scopes aren't followed: a name declared anywhere in the sample, even as a parameter or by its
  // own import, gets no added import. Names that no module exports stay as they are, so the
  // compiler judges them.
  const importedNames = [...usedNames].filter((name) => moduleByExportedName.has(name) && !declaredNames.has(name));
  const imports = importedNames.map((name) => `import { ${name} } from "${moduleByExportedName.get(name)}";`);
  // `export {}` makes each sample a module, even one without imports; otherwise declarations of
  // the same name in two samples would collide. The additions must stay on one line, because the
  // line numbers of problems count on it.
  return `${imports.join(" ")} export {};\n${code}`;
}

/** Also returns the compiled program with all source files, so that other checks can reuse it. */
export async function checkDocSamples(): Promise<{ problems: string[]; program: ts.Program }> {
  const samples = (await Promise.all(documents.map(readSamples))).flat();
  const exportsFile = `${samplesFolder}/sources.ts`;
  const filesInMemory = new Map([
    [exportsFile, importableModules.map((source) => `export * from "${source}";`).join("\n")],
  ]);
  const sourceFiles = ["src", "modules", "server"].flatMap((folder) => ts.sys.readDirectory(folder, [".ts"]));
  const rootFiles = [exportsFile, ...sourceFiles.filter((file) => !/for-tests|\.test\.ts$/.test(file))];
  // This first program only shows what the modules export. The samples can't join it, because
  // their imports depend on the result.
  const programWithoutSamples = ts.createProgram(rootFiles, readCompilerOptions(), makeCompilerHost(filesInMemory));
  const exportedNames = findExportedNames(programWithoutSamples, exportsFile);
  for (const { path, code } of samples) filesInMemory.set(path, addImports(completeSample(code), exportedNames));
  const program = ts.createProgram(
    [...rootFiles, ...samples.map(({ path }) => path)],
    readCompilerOptions(),
    makeCompilerHost(filesInMemory),
    programWithoutSamples,
  );
  const problems = samples.flatMap(({ path, document, line }) => {
    const file = program.getSourceFile(path)!;
    // Asks only about the samples' files, so errors in the other source files aren't reported
    // here.
    const diagnostics = [...program.getSyntacticDiagnostics(file), ...program.getSemanticDiagnostics(file)];
    return diagnostics.map(({ start = 0, messageText }) => {
      const lineNumber = line - 1 + file.getLineAndCharacterOfPosition(start).line;
      return `${document}:${lineNumber}: ${ts.flattenDiagnosticMessageText(messageText, " ")}`;
    });
  });
  return { problems, program };
}
