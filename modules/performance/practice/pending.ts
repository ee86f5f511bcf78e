/** The list of plans that the user manages, on the practice server. */
import { CConfig } from "#records";
import type { ApiCall } from "../../../server/routes.ts";
import { makeTree } from "../../../server/trees.ts";
import { planStates, planTypes } from "../codes.ts";
import { plansOf } from "./goal-responses.ts";
import { listPeriodEnds } from "./plans.ts";
import type { StoredEvaluation } from "./stored-evaluations.ts";

const [evaluatingStatus, expiringStatus, executingStatus, expiredStatus, processedStatus] = [2, 3, 10, 20, 21];
const weekMicroseconds = 7 * 86_400_000_000;
/** The index is the value "ExportFor" of the HTTP request. */
const planStatusesByList = [
  [evaluatingStatus, expiringStatus], // list of plans that wait for the user
  [executingStatus], // list of ongoing plans
  [expiredStatus, processedStatus], // list of plans that the user has processed
];

/**
 * Returns the status of a plan for its owner, and undefined for other users. The project manager owns a project, and
 * the employee's manager owns a routine.
 */
function planStatusFor(user: number, evaluation: CConfig, plan: CConfig): number | undefined {
  const planState = plan.ReadDWord("", "_State");
  if (planState === planStates.PREPARING) return undefined;
  const isProject = plan.ReadDWord("", "_Type") === planTypes.PROJECT;
  const ownerId = isProject ? plan.ReadDWord("", "PM") : evaluation.ReadDWord("", "1rd Manager");
  if (ownerId !== user) return undefined;
  if (planState === planStates.CLOSED) return processedStatus;
  if (!isProject) {
    const evaluatedPeriodCount = plan.getSubkeyOrEmpty("Scores").listSubkeyNames(false).length;
    return evaluatedPeriodCount < listPeriodEnds(plan).length ? evaluatingStatus : executingStatus;
  }
  const remainingMicroseconds = Number(plan.ReadQWord("", "SchdEnd")) - Date.now() * 1000;
  return remainingMicroseconds < 0
    ? expiredStatus
    : remainingMicroseconds < weekMicroseconds
      ? expiringStatus
      : executingStatus;
}

export function listPendingPlans(
  evaluations: [id: string, evaluation: StoredEvaluation][],
  { user, body }: ApiCall,
): CConfig {
  const requestedStatuses = planStatusesByList[body.ReadDWord("", "ExportFor", 2)] ?? planStatusesByList[2]!;
  const requestedPeriodId = body.ReadDWord("", "Period");
  const matchingPlans = evaluations.flatMap(([id, { tree, period: ownPeriod }]) =>
    plansOf(tree).flatMap(([plan, content]) => {
      const status = planStatusFor(user.id, tree, content);
      if (
        status === undefined ||
        !requestedStatuses.includes(status) ||
        (requestedPeriodId !== 0 && requestedPeriodId !== ownPeriod)
      )
        return [];
      return [{ id, plan, status, ownPeriod, tree, content }];
    }),
  );
  const offset = body.ReadDWord("", "Offset");
  const response = new CConfig();
  matchingPlans.slice(offset, offset + body.ReadDWord("", "Limit", 20)).forEach((row, index) => {
    const { id, plan, status, ownPeriod, tree, content } = row;
    const responseRow = {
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
    response.Replace(String(index), makeTree(responseRow));
  });
  return response;
}
