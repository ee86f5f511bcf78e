/** Members that nothing here calls: they go, unless pages or modules of others call them. */
import { readFile } from "node:fs/promises";
import { relative } from "node:path";
import ts from "typescript";
import { fixedNames } from "./fixed-names.ts";

type Member = ts.Declaration & { name: ts.Identifier };

/** Tests and samples are not in the client, and may call what nobody else does. */
const ownFile = /^(src|modules(?!\/samples)|server)\//;
const practiceFile = /^server\/|\/practice[\w-]*(\/|\.)/;
const pathOf = (node: ts.Node): string => relative(".", node.getSourceFile().fileName);

/** What a class has, and the operations of other objects: these begin with a capital, as callbacks and data don't. */
function isMember(node: ts.Node): node is Member {
  const { name, parent } = node as Member;
  if (!name || !ts.isIdentifier(name)) return false;
  // who calls the base calls what overrides it
  if (ts.isClassLike(parent) && ts.isClassElement(node))
    return !(ts.getCombinedModifierFlags(node as Member) & ts.ModifierFlags.Override);
  const value = ts.isPropertyAssignment(node) ? node.initializer : node;
  return ts.isObjectLiteralExpression(parent) && ts.isFunctionLike(value) && /^[A-Z]/.test(name.text);
}

/** What the practice server answers with is taken by its name. */
const isAnswered = (node: ts.Node): boolean => ts.isPropertyAssignment(node) && practiceFile.test(pathOf(node));

class Names {
  readonly members: Member[] = [];
  /** Those behind a point: their types tell whose they are. */
  readonly calls = new Map<string, ts.Node[]>();
  /** Those taken out of an object, and all words in texts and views: they may mean a member of any class. */
  readonly words = new Set<string>();

  readText(text: string): void {
    for (const [word] of text.matchAll(/[\w$]+/g)) this.words.add(word);
  }
  read = (node: ts.Node): void => {
    if (isMember(node)) this.members.push(node);
    if (ts.isIdentifier(node)) this.readName(node);
    else if (ts.isStringLiteralLike(node) || ts.isTemplateLiteralToken(node)) this.readText(node.text);
    node.forEachChild(this.read);
  };
  private readName(name: ts.Identifier): void {
    const { parent } = name;
    if (ts.isPropertyAccessExpression(parent) && parent.name === name) {
      const others = this.calls.get(name.text);
      if (others) others.push(name);
      else this.calls.set(name.text, [name]);
    } else if (ts.isBindingElement(parent) || ts.isShorthandPropertyAssignment(parent) || isAnswered(parent)) {
      this.words.add(name.text);
    }
  }
}

async function namesIn(program: ts.Program): Promise<Names> {
  const names = new Names();
  for (const file of program.getSourceFiles()) if (ownFile.test(pathOf(file))) names.read(file);
  const views = ["src", "modules"].flatMap((folder) => ts.sys.readDirectory(folder, [".vue"]));
  for (const text of await Promise.all(views.map((file) => readFile(file, "utf8"))))
    names.readText(text.split("<style")[0]!);
  return names;
}

export async function uncalledMembers(program: ts.Program): Promise<string[]> {
  const { members, calls, words } = await namesIn(program);
  const listed = new Set((await fixedNames()).flatMap(({ names }) => names));
  const checker = program.getTypeChecker();
  /** Of two classes with one name only one may be called. Who knows no more than an interface may mean each. */
  const means = (call: ts.Node, member: Member) => {
    const found = checker.getSymbolAtLocation(call)?.declarations ?? [];
    return found.length === 0 || found.some((one) => one === member || !ts.isClassLike(one.parent) || !isMember(one));
  };
  const isNeeded = (member: Member) => {
    const { text } = member.name;
    return words.has(text) || listed.has(text) || calls.get(text)?.some((call) => means(call, member));
  };
  return members
    .filter((member) => !practiceFile.test(pathOf(member)) && !isNeeded(member))
    .map(
      (member) =>
        `${pathOf(member)}: nothing calls ${member.name.text}. Remove it; if others call it, list it in docs/fixed-names.md`,
    );
}
