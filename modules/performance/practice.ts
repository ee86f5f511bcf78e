/** The module's calls and sample data on the practice server. */

import type { Company } from "../../server/company.ts";
import { localize } from "../../server/localize.ts";
import { requestStoreOf } from "../../server/requests.ts";
import type { Routes } from "../../server/routes.ts";
import { skipPush, todoStoreOf } from "../../server/todos.ts";
import { makeDepartmentEvaluationRoutes } from "./practice/departments.ts";
import { EmployeeEvaluations } from "./practice/employees.ts";
import { makeFeedbackRoutes } from "./practice/feedback-360.ts";
import { type EvaluationSettingTables, makeSettingTables } from "./practice/tables.ts";

function addImprovementScheme(company: Company): void {
  // Both approval steps store their results in the same two columns.
  const resultColumns = { Result: "dword", Conclusion: "text" } as const;
  requestStoreOf(company).addScheme({
    name: localize("绩效改进|Performance Improvement Plan"),
    searchWords: "performance improvement",
    type: 66081,
    columns: {
      PIP: { Precursor: "qword", Indictee: "dword", Desc: "text", Solution: "text", "Cut off Day": "qword" },
    },
    // The request concerns the employee named in the form, who needn't be the one who sends it.
    targetIdOf: (form) => form.ReadDWord("PIP", "Indictee"),
    steps: [
      { approverCode: "R,2", fields: { Results: resultColumns } },
      { approverCode: "R,3", fields: { Results: resultColumns } },
    ],
  });
}

/** Adds a to-do of each type and cause, so that every text can be seen. */
function seedTodos(company: Company): void {
  // Number of causes by type. The codes run from 1 to this count, so an owner gets 4 + 1 + 6 = 11
  // to-dos.
  const causeCountByTodoType = { 66064: 4, 66065: 1, 66066: 6 };
  // 90 days back from the server's start. Each further cause of a type is one minute older, so
  // cause 1 is the newest.
  const latestTime = Date.now() - 90 * 86_400_000;
  for (const ownerId of [1, 2]) {
    for (const [type, count] of Object.entries(causeCountByTodoType)) {
      for (let causeCode = 1; causeCode <= count; causeCode += 1) {
        const todoContent = { "Caused By": causeCode, DptID: "11", ProcID: 0n, SchdID: 0 };
        // The push is skipped, since these entries are sample data and not news for a connected
        // page.
        todoStoreOf(company).add(
          { ownerId, type: Number(type), targetId: 5, time: latestTime - causeCode * 60_000, content: todoContent },
          skipPush,
        );
      }
    }
  }
}

export default function createPerformanceRoutes(company: Company): Routes {
  addImprovementScheme(company);
  seedTodos(company);
  // The evaluations and the settings need each other, so both get functions instead of values.
  // "settings" is still uninitialised here; calling the function within the constructor would
  // throw a ReferenceError.
  const employeeEvaluations: EmployeeEvaluations = new EmployeeEvaluations(company, () => settings);
  const settings: EvaluationSettingTables = makeSettingTables(() => employeeEvaluations.evaluationOptions);
  // If two groups define the same route, the one spread later wins.
  return {
    ...settings.routes,
    ...employeeEvaluations.routes,
    ...makeFeedbackRoutes(company, settings),
    ...makeDepartmentEvaluationRoutes(company, settings),
  };
}
