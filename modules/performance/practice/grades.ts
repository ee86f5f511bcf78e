/** Search and grades of employees' evaluations, on the practice server. */
import { CConfig } from "#records";
import { Refusal } from "../../../server/area.ts";
import { matchesQuery } from "../../../server/query.ts";
import { HREMPCHECKSTATUS } from "../codes.ts";
import { type Process, queryFieldsByName } from "./processes.ts";

const periodField = 3;

/** Fields of the advanced query, by id. */
export const query = queryFieldsByName({
  ...{ 2: "Timestamp", [periodField]: "Period", 4: "State", 5: "Employee", 15: "Department" },
  ...{ 6: "1rd Manager", 7: "2rd Manager", 8: "1rd Trustee", 9: "2rd Trustee" },
  ...{ 10: "SubmitTime", 11: "Final Score", 12: "Final Grade", 13: "Last Hand Op. State" },
});

/** Distributes grades by the given percentages, the best scores first. */
export function distribute(closed: [string, Process][], body: CConfig): [id: string, grade: number][] {
  const shares = [5, 4, 3, 2, 1].map((grade) => body.ReadDWord("DistAlgorithm", `Grade ${grade} Percentage`));
  if (shares.reduce((sum, share) => sum + share, 0) !== 100) throw new Refusal("err.pe.emp.sum_of_grade_percentage");
  const queries = body.GetAllSubkeys(false).filter((name) => name !== "DistAlgorithm");
  const hasPeriod = queries.some((name) => {
    const conditions = body.ObtainSubkeyIfExist(`${name}\\Expr`);
    return conditions.GetAllSubkeys(false).some((one) => conditions.ReadDWord(one, "Field") === periodField);
  });
  if (!hasPeriod) throw new Refusal("err.pe.emp.no_period_query");
  const found = closed.filter(([, process]) =>
    queries.every((name) => matchesQuery(query, body.ObtainSubkey(name), process)),
  );
  if (found.length === 0) throw new Refusal("err.pe.emp.none_closed_distribute_range");
  const score = ([, { tree }]: [string, Process]) => tree.ReadDouble("", "Final Score");
  found.sort((a, b) => score(b) - score(a));
  const limits = shares.map((_, index) => shares.slice(0, index + 1).reduce((sum, share) => sum + share, 0));
  return found.map(([id], index) => {
    const place = limits.findIndex((limit) => ((index + 1) / found.length) * 100 <= limit);
    return [id, 5 - place];
  });
}

/** Number of closed evaluations by grade. */
export function countGrades(all: [string, Process][]): CConfig {
  const response = new CConfig();
  for (const [, { state, tree }] of all) {
    const name = `Grade ${tree.ReadDWord("", "Final Grade")}`;
    if (state === HREMPCHECKSTATUS.nCLOSED) response.WriteDWord("", name, response.ReadDWord("", name) + 1);
  }
  return response;
}
