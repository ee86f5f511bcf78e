/** Finds members of classes and objects that nothing calls, except those that third-party code calls. */
import { readFile } from "node:fs/promises";
import { relative } from "node:path";
import ts from "typescript";
import { fixedNames } from "./fixed-names.ts";

type Member = ts.Declaration & { name: ts.Identifier };

/** Leaves out tests and samples: a member that only they call counts as uncalled. */
const ownFile = /^(src|modules(?!\/samples)|server)\//;
const practiceFile = /^server\/|\/practice[\w-]*(\/|\.)/;
const pathOf = (node: ts.Node): string => relative(".", node.getSourceFile().fileName);

/** True for members of classes, and for functions of other objects that begin with a capital, unlike callbacks and data. */
function isMember(node: ts.Node): node is Member {
  const { name, parent } = node as Member;
  if (!name || !ts.isIdentifier(name)) return false;
  // a call of the base class's member may run the one that overrides it
  if (ts.isClassLike(parent) && ts.isClassElement(node))
    return !(ts.getCombinedModifierFlags(node as Member) & ts.ModifierFlags.Override);
  const value = ts.isPropertyAssignment(node) ? node.initializer : node;
  return ts.isObjectLiteralExpression(parent) && ts.isFunctionLike(value) && /^[A-Z]/.test(name.text);
}

/** True for a value in a response of the practice server. The client reads it by its name, so the name counts as used. */
const isResponseValue = (node: ts.Node): boolean => ts.isPropertyAssignment(node) && practiceFile.test(pathOf(node));

class Names {
  readonly members: Member[] = [];
  /** Property accesses by name. Their types tell which class is meant. */
  readonly calls = new Map<string, ts.Node[]>();
  /** Destructured names, and all words in strings and Vue templates: these may mean a member of any class. */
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
    } else if (ts.isBindingElement(parent) || ts.isShorthandPropertyAssignment(parent) || isResponseValue(parent)) {
      this.words.add(name.text);
    }
  }
}

async function namesIn(program: ts.Program): Promise<Names> {
  const names = new Names();
  for (const file of program.getSourceFiles()) if (ownFile.test(pathOf(file))) names.read(file);
  const views = ["src", "modules"].flatMap((folder) => ts.sys.readDirectory(folder, [".vue"]));
  for (const text of await Promise.all(views.map((file) => readFile(file, "utf8"))))
    names.readText(text.split("\n<style")[0]!);
  return names;
}

export async function uncalledMembers(program: ts.Program): Promise<string[]> {
  const { members, calls, words } = await namesIn(program);
  const listed = new Set((await fixedNames()).flatMap(({ names }) => names));
  const checker = program.getTypeChecker();
  /** False if the call is of another class's member with the same name. A call through an interface may mean both. */
  const mayCall = (call: ts.Node, member: Member) => {
    const found = checker.getSymbolAtLocation(call)?.declarations ?? [];
    return found.length === 0 || found.some((one) => one === member || !ts.isClassLike(one.parent) || !isMember(one));
  };
  const isNeeded = (member: Member) => {
    const { text } = member.name;
    return words.has(text) || listed.has(text) || calls.get(text)?.some((call) => mayCall(call, member));
  };
  return members
    .filter((member) => !practiceFile.test(pathOf(member)) && !isNeeded(member))
    .map(
      (member) =>
        `${pathOf(member)}: nothing calls ${member.name.text}. Remove it; if third-party code calls it, list it in docs/fixed-names.md`,
    );
}
