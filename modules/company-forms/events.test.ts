/*
 * Calls the handlers from events.ts directly, with opened forms or with bare option trees, and
 * checks the outcome of each script. Scripts that run before sending are judged by the handler's
 * boolean and by the message boxes in boxTexts. Exceptions from those that run afterwards end up
 * in reported. The tests share both arrays, so both are reset before each test.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import { makeColumnTree } from "../../server/trees.ts";
import { eventHandlers } from "./events.ts";
import { openBlankForm, startCompanyFormsClient } from "./for-tests/open-form.ts";

/**
 * vi.mock is moved above the imports, so the array that its replacement fills has to be hoisted
 * too.
 */
const reported = vi.hoisted(() => [] as string[]);
vi.mock("../../src/core/rethrow.ts", async (original) => ({
  ...(await original<object>()),
  rethrowLater: (error: unknown) => reported.push(String(error)),
}));

let boxTexts: string[];
beforeEach(async () => {
  ({ boxTexts } = await startCompanyFormsClient());
  // Emptied in place, because the mock keeps pushing to this same array.
  reported.length = 0;
});

/**
 * A form with nothing but options, which is where readEventScript looks. They define no fields, so
 * a refusal has none to list or mark.
 */
const formWith = (scripts: Record<string, string>) => {
  const texts = Object.entries(scripts).map(([name, script]) => [name, ["text", script]]);
  return { options: makeColumnTree({ "Fend Processor": Object.fromEntries(texts) }) } as never;
};

it("a script that stops a request shows which fields it has read", async () => {
  const { openedForm, findField } = await openBlankForm();
  // The script gets this tree as its event data. The opened form serves to find the names of the
  // fields and to mark one.
  const value = {
    nWfID: "",
    cfgFormData: makeColumnTree({ Fields: { 活动: { Vars: { 合计: ["double", 2], 预算: ["double", 1] } } } }),
  };
  expect(await eventHandlers.BeforeSubmit!(openedForm as never, value)).toBe(false);
  expect(boxTexts[0]).toMatch(/<br\/>.*合计/);
  expect(boxTexts[0]).toMatch(/<br\/>.*预算/);
  // the script returns before it reads the event code
  expect(boxTexts[0]).not.toContain("编号");
  const total = findField("活动_合计");
  expect(total.error).toContain("This value can't be sent");
  // Input in a different field is enough to clear the mark.
  findField("活动_主题").input("another");
  expect(total.error).toBe("");
});

it("a field that a script has marked doesn't block the next attempt, because other changes may solve the problem", async () => {
  const options = makeColumnTree({ Fields: { 0: { One: { Total: { Value: "double" } } } } });
  // The template literal halves the four backslashes and the script's own string halves them
  // again, which leaves Fields\One\Vars.
  options.WriteString(
    "Fend Processor",
    "Before Submit",
    `({ cfgFormData }) => cfgFormData.ReadDouble("Fields\\\\One\\\\Vars", "Total") === 0`,
  );
  const { openedForm, findField } = await openBlankForm(options);
  // With 1 the script's comparison with 0 gives false, so the request is stopped.
  findField("One_Total").input(1);
  const value = { nWfID: "", cfgFormData: openedForm.toTree() };
  // The elements are evaluated in order, so the first check runs before the script marks the
  // field.
  expect([openedForm.check(), await eventHandlers.BeforeSubmit!(openedForm as never, value)]).toEqual([true, false]);
  expect([openedForm.focused, findField("One_Total").error]).toEqual([
    findField("One_Total"),
    expect.stringContaining("sent"),
  ]);
  expect(openedForm.check()).toBe(true);
});

describe("the script that runs before a request is sent", () => {
  it.each([
    ["is optional", undefined, true],
    ["can be a plain value", "0", true],
    ["stops the request with the plain value false", "false", false],
    ["gets the request, and stops it by returning false", "({ nWfID }) => nWfID !== '7'", false],
    ["doesn't stop the request by returning null", "() => null", true],
    ["stops the request if it throws", "() => nobody.home", false],
    ["stops the request if it has a syntax error", "((", false],
  ])("%s", async (_, script, isAllowed) => {
    // Without a script the options stay empty, the script text is read as "", and the request goes
    // ahead.
    const form = formWith(script === undefined ? {} : { "Before Submit": script, "Before Approve": script });
    expect(await eventHandlers.BeforeSubmit!(form, { nWfID: "7", cfgFormData: new CConfig() })).toBe(isAllowed);
    // A refusal shows one box, whether it comes from the value false or from an exception.
    expect(boxTexts.length).toBe(isAllowed ? 0 : 1);
  });

  it("can change the data that is sent, and gets the decision", async () => {
    const value = {
      cfgFormData: makeColumnTree({ Fields: { One: { Vars: { A: ["double", 2] } } } }),
      bIsApprove: true,
    };
    // The script returns undefined, which isn't false, so the request goes ahead.
    const script = `({ cfgFormData, bIsApprove }) => {
      const path = "Fields\\\\One\\\\Vars";
      cfgFormData.WriteDouble(path, "A", cfgFormData.ReadDouble(path, "A") * 2);
      cfgFormData.WriteBool("", "Approved", bIsApprove);
    }`;
    expect(await eventHandlers.OnBeforeApprove!(formWith({ "Before Approve": script }), value)).toBe(true);
    // Read from value again, because the handler replaces its cfgFormData with the tree that the
    // script run returns. 2 * 2 gives 4.
    expect(value.cfgFormData.ReadDouble("Fields\\One\\Vars", "A")).toBe(4);
    expect(value.cfgFormData.ReadBool("", "Approved")).toBe(true);
  });
});

it("exceptions in scripts that run after a request was sent are only reported", async () => {
  // The message contains the event as JSON, which shows what each handler passed on.
  const script = "(event) => { throw new Error(JSON.stringify(event)) }";
  const form = formWith({ "After Submitted": script, "After Approved": script, "On Finished": script });
  await eventHandlers.OnAfterSubmit!(form);
  await eventHandlers.OnAfterApproved!(form, { bIsApprove: true });
  await eventHandlers.OnFinished!(form, { bIsApprove: false });
  expect(reported).toEqual(["Error: {}", 'Error: {"bIsApprove":true}', 'Error: {"bIsApprove":false}']);
  expect(boxTexts).toEqual([]);
});
