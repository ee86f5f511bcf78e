/** Forms with unsaved input are the same after a reload of the page. */
import { expect, it } from "vitest";
import { reloadForms } from "../../../server/for-tests/reload-forms.ts";
import { startPractice } from "../for-tests/start-practice.ts";
import { checkIn } from "./check-in.ts";
import { checkOut } from "./check-out.ts";
import { contract } from "./contract.ts";
import { dismissal } from "./dismissal.ts";
import { resign, retire } from "./leaving.ts";
import { probation } from "./probation.ts";
import { transfer } from "./transfer.ts";

/**
 * A request type is tested only if it is in this array; `$title` takes the test's name from it.
 */
const types: { title: string }[] = [checkIn, checkOut, contract, dismissal, probation, resign, retire, transfer];

it.each(types)("$title", async (type) => {
  // Both rounds run in one test, but each starts its own practice, so input of the first can't
  // reach the second.
  for (const count of [4, 99]) {
    const { before, after } = await reloadForms(await startPractice(), type, count);
    expect(after).toEqual(before);
  }
});
