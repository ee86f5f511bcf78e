/** The list of plans that the user manages, on the practice server. */
import { CConfig } from "#records";
import type { Call } from "../../../server/area.ts";
import { values } from "../../../server/trees.ts";
import { HREMPPLANTYPE, HREMPPROJECTSTATUS } from "../codes.ts";
import { plansOf } from "./goal-answers.ts";
import { periodEnds } from "./plans.ts";
import type { Process } from "./processes.ts";

const [evaluating, expiring, executing, expired, processed] = [2, 3, 10, 20, 21];
const week = 7 * 86_400_000_000;
/** Statuses of the plans in each of the three lists. The index is the value "ExportFor" of the HTTP request. */
const statusesByList = [[evaluating, expiring], [executing], [expired, processed]];

/**
 * Returns the status of a plan for its owner, and undefined for other users. The project manager owns a project, and
 * the employee's manager owns a routine.
 */
function statusFor(user: number, process: CConfig, plan: CConfig): number | undefined {
  const state = plan.ReadDWord("", "_State");
  if (state === HREMPPROJECTSTATUS.PREPARING) return undefined;
  const isProject = plan.ReadDWord("", "_Type") === HREMPPLANTYPE.PROJECT;
  const owner = isProject ? plan.ReadDWord("", "PM") : process.ReadDWord("", "1rd Manager");
  if (owner !== user) return undefined;
  if (state === HREMPPROJECTSTATUS.CLOSED) return processed;
  if (!isProject) {
    const scored = plan.ObtainSubkeyIfExist("Scores").GetAllSubkeys(false).length;
    return scored < periodEnds(plan).length ? evaluating : executing;
  }
  const left = Number(plan.ReadQWord("", "SchdEnd")) - Date.now() * 1000;
  return left < 0 ? expired : left < week ? expiring : executing;
}

export function pendingPlans(processes: [id: string, process: Process][], { user, body }: Call): CConfig {
  const wanted = statusesByList[body.ReadDWord("", "ExportFor", 2)] ?? statusesByList[2]!;
  const period = body.ReadDWord("", "Period");
  const found = processes.flatMap(([id, { tree, period: ownPeriod }]) =>
    plansOf(tree).flatMap(([plan, content]) => {
      const status = statusFor(user.id, tree, content);
      if (status === undefined || !wanted.includes(status) || (period !== 0 && period !== ownPeriod)) return [];
      return [{ id, plan, status, ownPeriod, tree, content }];
    }),
  );
  const offset = body.ReadDWord("", "Offset");
  const response = new CConfig();
  found.slice(offset, offset + body.ReadDWord("", "Limit", 20)).forEach((row, index) => {
    const { id, plan, status, ownPeriod, tree, content } = row;
    const entry = {
      Timestamp: BigInt(content.ReadQWord("", "_CreateTime")),
      Period: ownPeriod,
      "Owner UID": user.id,
      "Pending Status": status,
      SchdID: Number(plan),
      ProcID: BigInt(id),
      Schd: {
        Employee: tree.ReadDWord("", "Employee"),
        Type: content.ReadDWord("", "_Type"),
        Number: content.ReadString("", "Number"),
        Name: content.ReadString("", "Name"),
      },
    };
    response.Replace(String(index), values(entry));
  });
  return response;
}
