/** Finds members of classes and objects that nothing calls, except those that third-party code calls. */
import { readFile } from "node:fs/promises";
import { relative } from "node:path";
import ts from "typescript";
import { readFixedNames } from "./fixed-names.ts";

type Member = ts.Declaration & { name: ts.Identifier };

/** Leaves out tests and samples: a member that only they call counts as uncalled. */
const checkedFilePattern = /^(src|modules(?!\/samples)|server)\//;
const practiceFilePattern = /^server\/|\/practice[\w-]*(\/|\.)/;
const pathOf = (node: ts.Node): string => relative(".", node.getSourceFile().fileName);

/** True for members of classes, and for functions of other objects that begin with a capital, unlike callbacks and data. */
function isMemberToCheck(node: ts.Node): node is Member {
  const { name, parent } = node as Member;
  if (!name || !ts.isIdentifier(name)) return false;
  // a call of the base class's member may run the one that overrides or implements it
  const overrideAndAbstractFlags = ts.ModifierFlags.Override | ts.ModifierFlags.Abstract;
  if (ts.isClassLike(parent) && ts.isClassElement(node))
    return !(ts.getCombinedModifierFlags(node as Member) & overrideAndAbstractFlags);
  const value = ts.isPropertyAssignment(node) ? node.initializer : node;
  return ts.isObjectLiteralExpression(parent) && ts.isFunctionLike(value) && /^[A-Z]/.test(name.text);
}

/** True for a value in a response of the practice server. The client reads it by its name, so the name counts as used. */
const isPracticeResponseProperty = (node: ts.Node): boolean =>
  ts.isPropertyAssignment(node) && practiceFilePattern.test(pathOf(node));

/** Earlier name of a member: an entry in the second argument of `addAliases`. */
interface Alias {
  class: ts.Expression;
  memberName: string;
  name: string;
}

function readAliases(node: ts.Node): Alias[] | null {
  if (!ts.isCallExpression(node) || node.expression.getText() !== "addAliases") return null;
  const [classExpression, table] = node.arguments as unknown as [ts.Expression, ts.ObjectLiteralExpression];
  return (table.properties as unknown as ts.PropertyAssignment[]).map(({ name, initializer }) => ({
    class: classExpression,
    memberName: (initializer as ts.StringLiteral).text,
    name: (name as ts.Identifier).text,
  }));
}

class NameIndex {
  readonly members: Member[] = [];
  readonly aliases: Alias[] = [];
  /** Property accesses by name. Their types tell which class is meant. */
  readonly accessesByName = new Map<string, ts.Node[]>();
  /** Destructured names, and all words in strings and Vue templates: these may mean a member of any class. */
  readonly usedWords = new Set<string>();

  addWordsToIndex(text: string): void {
    for (const [word] of text.matchAll(/[\w$]+/g)) this.usedWords.add(word);
  }
  addNodeToIndex = (node: ts.Node): void => {
    const aliases = readAliases(node);
    if (aliases) {
      this.aliases.push(...aliases);
      return;
    }
    if (isMemberToCheck(node)) this.members.push(node);
    if (ts.isIdentifier(node)) this.addNameToIndex(node);
    else if (ts.isStringLiteralLike(node) || ts.isTemplateLiteralToken(node)) this.addWordsToIndex(node.text);
    node.forEachChild(this.addNodeToIndex);
  };
  private addNameToIndex(name: ts.Identifier): void {
    const { parent } = name;
    if (ts.isPropertyAccessExpression(parent) && parent.name === name) {
      const earlierAccesses = this.accessesByName.get(name.text);
      if (earlierAccesses) earlierAccesses.push(name);
      else this.accessesByName.set(name.text, [name]);
    } else if (
      ts.isBindingElement(parent) ||
      ts.isShorthandPropertyAssignment(parent) ||
      isPracticeResponseProperty(parent)
    ) {
      this.usedWords.add(name.text);
    }
  }
}

async function makeNameIndex(program: ts.Program): Promise<NameIndex> {
  const nameIndex = new NameIndex();
  for (const file of program.getSourceFiles())
    if (checkedFilePattern.test(pathOf(file))) nameIndex.addNodeToIndex(file);
  const viewFiles = ["src", "modules"].flatMap((folder) => ts.sys.readDirectory(folder, [".vue"]));
  for (const viewText of await Promise.all(viewFiles.map((file) => readFile(file, "utf8"))))
    nameIndex.addWordsToIndex(viewText.split("\n<style")[0]!);
  return nameIndex;
}

export async function findUncalledMembers(program: ts.Program): Promise<string[]> {
  const { members, aliases, accessesByName, usedWords } = await makeNameIndex(program);
  const namesUsedByThirdParties = new Set((await readFixedNames()).flatMap(({ names }) => names));
  const checker = program.getTypeChecker();
  /** False if the call is of another class's member with the same name. A call through an interface may mean both. */
  const mayCall = (call: ts.Node, member: Member) => {
    const declarations = checker.getSymbolAtLocation(call)?.declarations ?? [];
    return (
      declarations.length === 0 ||
      declarations.some((one) => one === member || !ts.isClassLike(one.parent) || !isMemberToCheck(one))
    );
  };
  const isCalled = (member: Member) => {
    const { text } = member.name;
    return (
      usedWords.has(text) ||
      namesUsedByThirdParties.has(text) ||
      accessesByName.get(text)?.some((call) => mayCall(call, member))
    );
  };
  const declarationOf = (alias: Alias) => {
    const instanceType = checker.getTypeAtLocation(alias.class).getConstructSignatures()[0]?.getReturnType();
    return instanceType?.getProperty(alias.memberName)?.valueDeclaration;
  };
  const describe = (member: Member): string | null => {
    const { text } = member.name;
    const [alias, ...otherAliases] = aliases.filter((one) => one.memberName === text && declarationOf(one) === member);
    if (!alias) return `nothing calls ${text}. Remove it; if third-party code calls it, list it in docs/fixed-names.md`;
    // each subclass may have its own earlier name for an inherited member
    const isOnlyName =
      otherAliases.length === 0 && alias.class.getText() === (member.parent as ts.ClassLikeDeclaration).name?.text;
    return isOnlyName ? `only third-party code calls ${text}. Rename it to ${alias.name}, and delete the alias` : null;
  };
  return members
    .filter((member) => !practiceFilePattern.test(pathOf(member)) && !isCalled(member))
    .flatMap((member) => {
      const problem = describe(member);
      return problem ? [`${pathOf(member)}: ${problem}`] : [];
    });
}
