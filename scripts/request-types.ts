/** Finds request types with the same id: requests of one of them would open without their fields. */
import { relative } from "node:path";
import ts from "typescript";

/**
 * One map serves the whole program, so ids are compared across modules and not only within a file.
 * The first request type with an id keeps the entry, and later ones are reported against it, so
 * three with the same id give two problems.
 */
export function findDuplicateRequestTypeIds(program: ts.Program): string[] {
  const checker = program.getTypeChecker();
  const descriptionsById = new Map<string, string>();
  const problems: string[] = [];

  function checkTypeId({ properties }: ts.ObjectLiteralExpression, { fileName }: ts.SourceFile): void {
    const propertyValueOf = (name: string) =>
      properties.filter(ts.isPropertyAssignment).find((one) => one.name.getText() === name)?.initializer;
    const idNode = propertyValueOf("id");
    if (!idNode) return;
    // The checker resolves a name to its value: an id given as a const that holds 7 has the
    // literal type 7, just like a plain 7. A variable declared with let has the type number, and
    // ends up in the first problem below.
    const type = checker.getTypeAtLocation(idNode);
    const description = `${propertyValueOf("title")?.getText()} in ${relative(".", fileName)}`;
    const descriptionOfTypeWithSameId = type.isNumberLiteral() && descriptionsById.get(`${type.value}`);
    if (!type.isNumberLiteral())
      problems.push(`${description}: its id must be a number or a const, to be compared with others`);
    else if (descriptionOfTypeWithSameId)
      problems.push(`${descriptionOfTypeWithSameId} and ${description} are request types with one id: ${type.value}`);
    else descriptionsById.set(`${type.value}`, description);
  }

  for (const file of program.getSourceFiles()) {
    // samples in the documents have no file, and may reuse ids
    if (!file.fileName.includes("/modules/") || !ts.sys.fileExists(file.fileName)) continue;
    // Goes on into the children of a matching call too, so a definition is found at whatever depth
    // it stands.
    const visit = (node: ts.Node): void => {
      if (ts.isCallExpression(node) && node.expression.getText() === "defineRequestType") {
        const [type] = node.arguments;
        if (type && ts.isObjectLiteralExpression(type)) checkTypeId(type, file);
      }
      node.forEachChild(visit);
    };
    visit(file);
  }
  return problems;
}
