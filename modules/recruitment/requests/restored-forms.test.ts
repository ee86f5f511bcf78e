/** A reload of the page restores the form with all unsaved input, whether some fields or all have been filled in. */
import { expect, it } from "vitest";
import { fillInAndReloadForms } from "../../../server/for-tests/reload-forms.ts";
import { startPractice } from "../for-tests/start-practice.ts";
import { requestTypes } from "./all.ts";

it.each(requestTypes)("a reload restores $title", async (type) => {
  for (const count of [4, 99]) {
    const { before, after } = await fillInAndReloadForms(await startPractice(), type, count);
    expect(after).toEqual(before);
  }
});
