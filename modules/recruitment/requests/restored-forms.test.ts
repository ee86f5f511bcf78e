/** Forms with unsaved input are the same after a reload of the page. */
import { expect, it } from "vitest";
import { reloadForms } from "../../../server/for-tests/reload-forms.ts";
import { startPractice } from "../for-tests/start-practice.ts";
import { hire } from "./hire.ts";
import { interview } from "./interview.ts";
import { requisition } from "./requisition.ts";

const types: { title: string }[] = [hire, interview, requisition];

it.each(types)("$title", async (type) => {
  for (const count of [4, 99]) {
    const { before, after } = await reloadForms(await startPractice(), type, count);
    expect(after).toEqual(before);
  }
});
