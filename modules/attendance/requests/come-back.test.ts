/** However far somebody had come when their page ended, the form is as they left it. */
import { expect, it } from "vitest";
import { comeBack } from "../../../server/for-tests/fill-in.ts";
import { startPractice } from "../for-tests/start-practice.ts";
import { requests } from "./all.ts";

const types = requests as { title: string }[];

it.each(types)("$title", async (type) => {
  for (const count of [4, 99]) {
    const { before, after } = await comeBack(await startPractice(), type, count);
    expect(after).toEqual(before);
  }
});
