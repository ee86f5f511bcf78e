/**
 * Checks what the compiler can't: imports between layers, language packs, request type ids, unused members, names for
 * third-party code and the documents' samples.
 */
import { readdir, readFile } from "node:fs/promises";
import { dirname, join, relative, resolve } from "node:path";
import { checkDocSamples } from "./doc-samples.ts";
import { findDeletedFixedNames } from "./fixed-names.ts";
import { type LanguagePack, readMainPack, readPackFolder } from "./language-packs.ts";
import { listFolders } from "./list-folders.ts";
import { findDuplicateRequestTypeIds } from "./request-types.ts";
import { findUncalledMembers } from "./uncalled-members.ts";

/** The folders of src/ from which each folder may import. */
const allowedImports: Record<string, string[]> = {
  core: [],
  app: ["core"],
  net: ["core", "app"],
  model: ["core", "app", "net"],
  device: ["core", "app", "net"],
  ui: ["core", "app"],
  attachments: ["core", "app", "net", "model", "device", "ui"],
  discussion: ["core", "app", "net", "model", "device", "ui", "attachments"],
  workflow: ["core", "app", "net", "model", "device", "ui", "attachments", "discussion"],
  messaging: ["core", "app", "net", "model", "device", "ui", "attachments", "discussion"],
  public: ["core", "app", "net", "model", "device", "ui", "attachments", "discussion", "workflow", "messaging"],
  shell: [
    "core",
    "app",
    "net",
    "model",
    "device",
    "ui",
    "attachments",
    "discussion",
    "workflow",
    "messaging",
    "public",
  ],
};

/**
 * Checks add to this list instead of stopping, so that one run reports their problems together at
 * the end.
 */
const problems: string[] = [];

async function listSourceFiles(folder: string): Promise<string[]> {
  const files = await readdir(folder, { recursive: true });
  // Tests are left out, so they may import across layers and use keys that don't exist. `readdir`
  // returns paths relative to the folder, hence the `join`.
  return files
    .filter((file) => /\.(ts|vue)$/.test(file) && !file.endsWith(".test.ts"))
    .map((file) => join(folder, file));
}

/** Paths of a file's imports, without type imports. */
function importSourcesOf(text: string): string[] {
  // The names may span several lines. An import without names, such as `import "./a.ts"`, matches
  // too, with the first group undefined.
  const statements = text.matchAll(/^(?:import|export)\s+(?!type\b)([^;"']*?from\s+)?["']([^"']+)["']/gm);
  // Keeps a statement unless its braces hold nothing but types and no name stands outside them. `{
  // type A }` is dropped; `{ type A, b }`, `B, { type A }` and `* as c` stay. A statement without
  // names stays as well, because it runs the imported file.
  const valueImports = [...statements].filter(([, names = ""]) => {
    const braceContent = /\{([^}]*)\}/.exec(names)?.[1];
    const namesOutsideBraces = names.replace(/\{[^}]*\}|from|,|\s/g, "");
    return (
      !braceContent ||
      namesOutsideBraces !== "" ||
      braceContent.split(",").some((name) => name.trim() !== "" && !name.trim().startsWith("type "))
    );
  });
  // Only paths written as literals are found; a computed path passes unchecked.
  const dynamicImports = text.matchAll(/\bimport\(["']([^"']+)["']\)/g);
  return [...valueImports.map(([, , source]) => source!), ...[...dynamicImports].map(([, source]) => source!)];
}

/**
 * Gives "ui" for "src/ui/list.ts". A file directly in `src` gives its own name, which has no entry
 * in `allowedImports`, so its imports aren't restricted.
 */
const folderOf = (path: string): string => relative("src", path).split("/")[0]!;

for (const file of await listSourceFiles("src")) {
  const ownFolder = folderOf(file);
  for (const source of importSourcesOf(await readFile(file, "utf8"))) {
    // Packages and `#` names belong to no layer.
    if (!source.startsWith(".")) continue;
    // For `../core/a.ts` in `src/ui/b.ts` the path becomes `src/core/a.ts` and the folder "core",
    // which `ui` may import. The opposite direction is a problem.
    const importedFolder = folderOf(relative(".", resolve(dirname(file), source)));
    if (
      importedFolder !== ownFolder &&
      allowedImports[ownFolder] &&
      !allowedImports[ownFolder].includes(importedFolder)
    ) {
      problems.push(`${file} must not import ${source}: ${ownFolder} isn't above ${importedFolder}`);
    }
  }
}

/** Without an import Vue renders nothing for a Vant component, and the compiler doesn't notice it. */
for (const file of (await Promise.all(["src", "modules", "e2e"].map(listSourceFiles))).flat()) {
  if (!file.endsWith(".vue")) continue;
  const text = await readFile(file, "utf8");
  const imports = [...text.matchAll(/^import [^;]*;/gm)].join();
  for (const [, tag] of text.matchAll(/<(van(?:-[a-z]+)+)/g)) {
    // Turns "van-cell-group" into "VanCellGroup".
    const componentName = tag!.replace(/(?:^|-)(.)/g, (_, letter: string) => letter.toUpperCase());
    // The word boundaries matter: an import of `VanCellGroup` must not count as one of `VanCell`.
    // An alias counts, because the whole import statement is searched.
    if (!new RegExp(`\\b${componentName}\\b`).test(imports))
      problems.push(`${file}: <${tag}> needs an import of ${componentName}`);
  }
}

/** Keys of the language pack that are string literals in the code. */
function findTextKeys(text: string): string[] {
  // The closing quote must equal the opening one, so a key may contain the other kind. Keys in
  // variables or template strings aren't found.
  const textCallPattern = /\b(?:lpk|lpkTip|lpkMarkup|showFailure|showException)\(\s*(["'])((?:(?!\1).)+)\1/g;
  return [...text.matchAll(textCallPattern)].map(([, , key]) => key!);
}

/** "hr_am." for "hr_am.Workday". */
const keyPrefixOf = (key: string): string => /^[a-z]\w*\./.exec(key)?.[0] ?? "";

/**
 * Finds strings that look like keys of a language pack, but aren't in any. They have the prefix of other keys, or end with a
 * colon like a label. Beginnings of keys are allowed, because code adds the rest.
 */
function findUnknownKeys(text: string, keys: readonly string[], prefixes: ReadonlySet<string>): string[] {
  // With the known prefix "hr_am.", the literal "hr_am.Foo" looks like a key. Without a known
  // prefix, "Approver:" does too, but "approver:" doesn't, and neither does text with a slash
  // before the colon.
  const looksLikeTextKey = (literal: string) =>
    prefixes.has(keyPrefixOf(literal)) || /^(?:[A-Z]|[a-z]\w*\.)[^/]*\w:$/.test(literal);
  // An apostrophe in a comment would otherwise pair with a later quote on its line. Only lines
  // that begin as comments are removed; a comment after code stays.
  const codeWithoutComments = text.replace(/^\s*(?:\/\*|\*|\/\/).*$/gm, "");
  const literals = [...codeWithoutComments.matchAll(/(["'])((?:(?!\1)[^\n\\])+)\1/g)].map(([, , literal]) => literal!);
  // "hr_am.Work" passes if "hr_am.Workday" exists.
  return literals.filter((literal) => looksLikeTextKey(literal) && !keys.some((key) => key.startsWith(literal)));
}

/**
 * Goes through the keys in both directions, because a key can be missing on either side. A
 * differing number of titles is therefore reported once for each language. Two entries without
 * titles count as equal.
 */
function comparePacks(name: string, en: LanguagePack, chs: LanguagePack): void {
  for (const [own, other, language] of [
    [en, chs, "chs"],
    [chs, en, "en"],
  ] as const) {
    for (const key of Object.keys(own)) {
      if (!other[key]) problems.push(`${name}: "${key}" is missing in ${language}`);
      else if (own[key]!.Title?.length !== other[key].Title?.length) {
        problems.push(`${name}: "${key}" has another number of titles in ${language}`);
      }
    }
  }
}

const readPack = async (path: string): Promise<LanguagePack> => JSON.parse(await readFile(path, "utf8"));

const [mainPack, chineseMainPack] = [await readMainPack("lpk", "en"), await readMainPack("lpk", "chs")];
comparePacks("main pack", mainPack, chineseMainPack);
const [loginPack, chineseLoginPack] = [await readPack("lpk/en/login.json"), await readPack("lpk/chs/login.json")];
comparePacks("login pack", loginPack, chineseLoginPack);

/**
 * Unlike `findUnknownKeys`, this needs the complete key in the pack; the beginning of a key isn't
 * enough.
 */
async function checkKeys(folder: string, pack: LanguagePack): Promise<void> {
  for (const file of await listSourceFiles(folder)) {
    for (const key of findTextKeys(await readFile(file, "utf8"))) {
      if (!pack[key]) problems.push(`${file}: no language pack has "${key}"`);
    }
  }
}

await checkKeys("src/shell/login", loginPack);
for (const folder of await listFolders("src")) {
  // The shell is left out because its login and main parts are checked against different packs.
  // Folders unknown to `allowedImports` are skipped too.
  if (folder in allowedImports && folder !== "shell") await checkKeys(`src/${folder}`, mainPack);
}
await checkKeys("src/shell/main", mainPack);

const moduleFolders: string[] = [];
for (const root of ["modules", "e2e/modules"]) {
  // A root that can't be listed counts as one without modules.
  for (const name of await listFolders(root).catch(() => [])) moduleFolders.push(`${root}/${name}`);
}
const allTextKeys = Object.keys(mainPack);
for (const moduleFolder of moduleFolders) {
  const [en, chs] = [await readPackFolder(`${moduleFolder}/lpk/en`), await readPackFolder(`${moduleFolder}/lpk/chs`)];
  comparePacks(moduleFolder, en, chs);
  // A module may use keys of the main pack and its own, but not those of another module. Its own
  // entry wins if both packs have the key.
  await checkKeys(moduleFolder, { ...mainPack, ...en });
  allTextKeys.push(...Object.keys(en));
}
/**
 * Must come after the loop, which adds the modules' keys. Keys without a prefix give "", which has
 * to go: otherwise each literal without a prefix would look like a key.
 */
const keyPrefixes = new Set(allTextKeys.map(keyPrefixOf).filter(Boolean));
for (const file of (await Promise.all(["src/workflow", ...moduleFolders].map(listSourceFiles))).flat()) {
  if (!file.endsWith(".ts") || /practice[\w-]*\.ts$/.test(file)) continue;
  // This looks at all literals, not only those in text calls, and accepts the keys of any module.
  for (const unknownKey of findUnknownKeys(await readFile(file, "utf8"), allTextKeys, keyPrefixes)) {
    problems.push(`${file}: no language pack has "${unknownKey}"`);
  }
}

/**
 * Has to run before the three checks below, which search the program that it compiled.
 */
const samplesCheck = await checkDocSamples();
problems.push(
  ...samplesCheck.problems,
  ...findDuplicateRequestTypeIds(samplesCheck.program),
  ...(await findUncalledMembers(samplesCheck.program)),
  ...(await findDeletedFixedNames(samplesCheck.program)),
);

if (problems.length > 0) {
  // `checkKeys` and the search for unknown keys can report the same key of a file in the same
  // words, so duplicates are removed.
  console.error([...new Set(problems)].join("\n"));
  process.exit(1);
}
console.log("imports, language packs and samples are in order");
