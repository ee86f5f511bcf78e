import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import { columns } from "../../server/trees.ts";
import { events } from "./events.ts";
import { begin, startPage } from "./for-tests/open-form.ts";

const reported = vi.hoisted(() => [] as string[]);
vi.mock("../../src/core/rethrow.ts", async (original) => ({
  ...(await original<object>()),
  rethrowLater: (error: unknown) => reported.push(String(error)),
}));

let boxes: string[];
beforeEach(async () => {
  ({ boxes } = await startPage());
  reported.length = 0;
});

const formWith = (scripts: Record<string, string>) => {
  const texts = Object.entries(scripts).map(([name, script]) => [name, ["text", script]]);
  return { options: columns({ "Fend Processor": Object.fromEntries(texts) }) } as never;
};

it("whoever is stopped by a script learns at which fields it looks", async () => {
  const { live, field } = await begin();
  const value = {
    nWfID: "",
    cfgFormData: columns({ Fields: { 活动: { Vars: { 合计: ["double", 2], 预算: ["double", 1] } } } }),
  };
  expect(await events.BeforeSubmit!(live as never, value)).toBe(false);
  expect(boxes[0]).toMatch(/<br\/>.*合计/);
  expect(boxes[0]).toMatch(/<br\/>.*预算/);
  // its script names the number, too, but has not come that far
  expect(boxes[0]).not.toContain("编号");
  const total = field("活动_合计");
  expect(total.error).toContain("This value can't be sent");
  field("活动_主题").input("another");
  expect(total.error).toBe("");
});

it("what a rule refuses holds no form: a line, the remarks or another decision may put it right", async () => {
  const options = columns({ Fields: { 0: { One: { Total: { Value: "double" } } } } });
  options.WriteString(
    "Fend Processor",
    "Before Submit",
    `({ cfgFormData }) => cfgFormData.ReadDouble("Fields\\\\One\\\\Vars", "Total") === 0`,
  );
  const { live, field } = await begin(options);
  field("One_Total").input(1);
  const value = { nWfID: "", cfgFormData: live.export() };
  expect([live.check(), await events.BeforeSubmit!(live as never, value)]).toEqual([true, false]);
  expect([live.focused, field("One_Total").error]).toEqual([field("One_Total"), expect.stringContaining("sent")]);
  expect(live.check()).toBe(true);
});

describe("before a request is sent, its scheme's script", () => {
  it.each([
    ["may be missing", undefined, true],
    ["may be a value", "0", true],
    ["stops it as a value, too", "false", false],
    ["gets the request, and stops it with exactly false", "({ nWfID }) => nWfID !== '7'", false],
    ["does not stop it with nothing", "() => null", true],
    ["stops it when it fails", "() => nobody.home", false],
    ["stops it when it is no script", "((", false],
  ])("%s", async (_, script, isAllowed) => {
    const form = formWith(script === undefined ? {} : { "Before Submit": script, "Before Approve": script });
    expect(await events.BeforeSubmit!(form, { nWfID: "7", cfgFormData: new CConfig() })).toBe(isAllowed);
    // whoever is stopped is told
    expect(boxes.length).toBe(isAllowed ? 0 : 1);
  });

  it("may change what is sent, and knows the decision", async () => {
    const value = { cfgFormData: columns({ Fields: { One: { Vars: { A: ["double", 2] } } } }), bIsApprove: true };
    const script = `({ cfgFormData, bIsApprove }) => {
      const path = "Fields\\\\One\\\\Vars";
      cfgFormData.WriteDouble(path, "A", cfgFormData.ReadDouble(path, "A") * 2);
      cfgFormData.WriteBool("", "Approved", bIsApprove);
    }`;
    expect(await events.OnBeforeApprove!(formWith({ "Before Approve": script }), value)).toBe(true);
    expect(value.cfgFormData.ReadDouble("Fields\\One\\Vars", "A")).toBe(4);
    expect(value.cfgFormData.ReadBool("", "Approved")).toBe(true);
  });
});

it("a script that fails after the sending is reported, and stops nothing", async () => {
  const script = "(event) => { throw new Error(JSON.stringify(event)) }";
  const form = formWith({ "After Submitted": script, "After Approved": script, "On Finished": script });
  await events.OnAfterSubmit!(form);
  await events.OnAfterApproved!(form, { bIsApprove: true });
  await events.OnFinished!(form, { bIsApprove: false });
  expect(reported).toEqual(["Error: {}", 'Error: {"bIsApprove":true}', 'Error: {"bIsApprove":false}']);
  expect(boxes).toEqual([]);
});
