/** A draft that is opened and saved without changes keeps all of its values. */
import { expect, it } from "vitest";
import { CConfig } from "#records";
import { lines, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { storedDays } from "../for-tests/stored-days.ts";
import { storedSheets } from "../for-tests/stored-sheets.ts";
import { requests } from "./all.ts";

// a vacation adjustment shows today's balance in a draft, so it has its own test
const { "vacation adjustment": _, ...sheets } = storedSheets;

it.each(Object.entries({ ...storedDays, ...sheets }))("%s", async (name, { model, current }) => {
  const practice = await startPractice(4);
  const type = requests.find((one) => (one as { model: unknown }).model === model) as { id: number };
  const isDaySheet = ["floating attendance", "free statistics"].includes(name);
  // these types save the applicant's current department and site
  const stored = isDaySheet ? current.replace("Department then", "恒远精密").replace("Site then", "苏州") : current;
  const form = await tryForms(practice, type, model).open(stored, isDaySheet ? { options: new CConfig() } : {});
  expect(lines(form.export()).sort()).toEqual(lines(tree(stored)).sort());
});
