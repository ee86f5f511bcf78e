/** Unsaved input of partly filled forms is restored after a reload. */
import { expect, it } from "vitest";
import { reloadForms } from "../../../server/for-tests/reload-forms.ts";
import { startPractice } from "../for-tests/start-practice.ts";
import { claim } from "./claim.ts";
import { loan } from "./loan.ts";
import { paymentRequest } from "./payment-request.ts";
import { purchase } from "./purchase.ts";
import { repayment } from "./repayment.ts";
import { usage } from "./usage.ts";

/**
 * Only the title is needed by the type here, as it names each test through `$title`.
 */
const types: { title: string }[] = [claim, loan, paymentRequest, purchase, repayment, usage];

it.each(types)("$title", async (type) => {
  for (const count of [4, 99]) {
    // Each count gets a practice of its own, so nothing kept from the form with 4 can show up in
    // the one with 99.
    const { before, after } = await reloadForms(await startPractice(), type, count);
    expect(after).toEqual(before);
  }
});
