/** Checks what the compiler can't: imports between layers, language packs, request type ids, unused members and the documents' samples. */
import { readdir, readFile } from "node:fs/promises";
import { dirname, join, relative, resolve } from "node:path";
import { checkDocSamples } from "./doc-samples.ts";
import { type PackTable, readMainPack, readPackFolder } from "./language-packs.ts";
import { duplicateTypeIds } from "./request-types.ts";
import { uncalledMembers } from "./uncalled-members.ts";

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

const problems: string[] = [];

async function sources(folder: string): Promise<string[]> {
  const files = await readdir(folder, { recursive: true });
  return files
    .filter((file) => /\.(ts|vue)$/.test(file) && !file.endsWith(".test.ts"))
    .map((file) => join(folder, file));
}

/** Paths of a file's imports, without type imports. */
function importsOf(text: string): string[] {
  const statements = text.matchAll(/^(?:import|export)\s+(?!type\b)([^;"']*?from\s+)?["']([^"']+)["']/gm);
  const named = [...statements].filter(([, names = ""]) => {
    const list = /\{([^}]*)\}/.exec(names)?.[1];
    const rest = names.replace(/\{[^}]*\}|from|,|\s/g, "");
    return (
      !list || rest !== "" || list.split(",").some((name) => name.trim() !== "" && !name.trim().startsWith("type "))
    );
  });
  const later = text.matchAll(/\bimport\(["']([^"']+)["']\)/g);
  return [...named.map(([, , source]) => source!), ...[...later].map(([, source]) => source!)];
}

const folderOf = (path: string): string => relative("src", path).split("/")[0]!;

for (const file of await sources("src")) {
  const own = folderOf(file);
  for (const source of importsOf(await readFile(file, "utf8"))) {
    if (!source.startsWith(".")) continue;
    const other = folderOf(relative(".", resolve(dirname(file), source)));
    if (other !== own && allowedImports[own] && !allowedImports[own].includes(other)) {
      problems.push(`${file} must not import ${source}: ${own} isn't above ${other}`);
    }
  }
}

/** Without an import Vue renders nothing for a Vant component, and the compiler doesn't notice it. */
for (const file of (await Promise.all(["src", "modules", "e2e"].map(sources))).flat()) {
  if (!file.endsWith(".vue")) continue;
  const text = await readFile(file, "utf8");
  const imports = [...text.matchAll(/^import [^;]*;/gm)].join();
  for (const [, tag] of text.matchAll(/<(van(?:-[a-z]+)+)/g)) {
    const name = tag!.replace(/(?:^|-)(.)/g, (_, letter: string) => letter.toUpperCase());
    if (!new RegExp(`\\b${name}\\b`).test(imports)) problems.push(`${file}: <${tag}> needs an import of ${name}`);
  }
}

/** Keys of the language pack that are string literals in the code. */
function keysOf(text: string): string[] {
  const calls = /\b(?:lpk|lpkTip|lpkMarkup|showFailure|showException)\(\s*(["'])((?:(?!\1).)+)\1/g;
  return [...text.matchAll(calls)].map(([, , key]) => key!);
}

/** "hr_am." for "hr_am.Workday". */
const prefixOf = (key: string): string => /^[a-z]\w*\./.exec(key)?.[0] ?? "";

/**
 * Finds strings that look like keys of a language pack, but aren't in any. They have the prefix of other keys, or end with a
 * colon like a label. Beginnings of keys are allowed, because code adds the rest.
 */
function unknownKeys(text: string, keys: readonly string[], prefixes: ReadonlySet<string>): string[] {
  const isLabel = (one: string) => prefixes.has(prefixOf(one)) || /^(?:[A-Z]|[a-z]\w*\.)[^/]*\w:$/.test(one);
  const code = text.replace(/^\s*(?:\/\*|\*|\/\/).*$/gm, "");
  const literals = [...code.matchAll(/(["'])((?:(?!\1)[^\n\\])+)\1/g)].map(([, , literal]) => literal!);
  return literals.filter((one) => isLabel(one) && !keys.some((key) => key.startsWith(one)));
}

function compare(name: string, en: PackTable, chs: PackTable): void {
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

const readPack = async (path: string): Promise<PackTable> => JSON.parse(await readFile(path, "utf8"));

const [main, mainChs] = [await readMainPack("lpk", "en"), await readMainPack("lpk", "chs")];
compare("main pack", main, mainChs);
const [login, loginChs] = [await readPack("lpk/en/login.json"), await readPack("lpk/chs/login.json")];
compare("login pack", login, loginChs);

async function checkKeys(folder: string, pack: PackTable): Promise<void> {
  for (const file of await sources(folder)) {
    for (const key of keysOf(await readFile(file, "utf8"))) {
      if (!pack[key]) problems.push(`${file}: no language pack has "${key}"`);
    }
  }
}

await checkKeys("src/shell/login", login);
for (const folder of await readdir("src")) {
  if (folder in allowedImports && folder !== "shell") await checkKeys(`src/${folder}`, main);
}
await checkKeys("src/shell/main", main);

const modules: string[] = [];
for (const root of ["modules", "e2e/modules"]) {
  for (const name of await readdir(root).catch(() => [])) modules.push(`${root}/${name}`);
}
const allKeys = Object.keys(main);
for (const module of modules) {
  const [en, chs] = [await readPackFolder(`${module}/lpk/en`), await readPackFolder(`${module}/lpk/chs`)];
  compare(module, en, chs);
  await checkKeys(module, { ...main, ...en });
  allKeys.push(...Object.keys(en));
}
const prefixes = new Set(allKeys.map(prefixOf).filter(Boolean));
for (const file of (await Promise.all(["src/workflow", ...modules].map(sources))).flat()) {
  if (!file.endsWith(".ts") || /practice[\w-]*\.ts$/.test(file)) continue;
  for (const label of unknownKeys(await readFile(file, "utf8"), allKeys, prefixes)) {
    problems.push(`${file}: no language pack has "${label}"`);
  }
}

const samples = await checkDocSamples();
problems.push(...samples.problems, ...duplicateTypeIds(samples.program), ...(await uncalledMembers(samples.program)));

if (problems.length > 0) {
  console.error([...new Set(problems)].join("\n"));
  process.exit(1);
}
console.log("imports, language packs and samples are in order");
