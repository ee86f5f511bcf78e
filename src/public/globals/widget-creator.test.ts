/*
 * Checks `isTimeOfDay` and the pickers of `ctlWidgetCreator` through the fields' public state,
 * without a server. The models are global and outlive a test, so a test whose picker reads them
 * sets its own first. For the picker of earlier requests, `requests` installs a fake list that
 * serves pages and records the offsets asked for, which shows when the field loads and when it
 * doesn't.
 */
import { describe, expect, it } from "vitest";
import { lpk } from "../../app/lpk.ts";
import { type Models, setModels } from "../../app/models.ts";
import { pageUi } from "../../app/page-ui.ts";
import { CConfig } from "../../core/config.ts";
import { CModelMgr } from "../../model/model-mgr.ts";
import { fieldSet, jobPositionField } from "../../workflow/forms/field-types.ts";
import { defineFormModel } from "../../workflow/forms/form-model.ts";
import { ctlWidgetCreator, isTimeOfDay } from "./widget-creator.ts";

/**
 * Serves `count` requests with the IDs "1" to `count`. With 45 requests, offset 30 and limit 30,
 * the length is min(30, 15) = 15, and the IDs run from "31" to "45". An offset past the end gives
 * an empty page. Tests may switch `fails` between calls, as it is read at each request.
 */
function requests(count: number) {
  const offsets: number[] = [];
  const server = { offsets, fails: false };
  const RetriveList = async (query: { nOffset: number; nLimit: number }) => {
    // Recorded before the failure check, so that failed requests count too.
    offsets.push(query.nOffset);
    if (server.fails) return { bOk: false, stErrId: "err.network", stErrMsg: "" };
    const length = Math.max(0, Math.min(query.nLimit, count - query.nOffset));
    return { bOk: true, value: Array.from({ length }, (_, index) => ({ ID: String(query.nOffset + index + 1) })) };
  };
  setModels({ GetWorkFlowMgr: () => ({ RetriveList }) } as unknown as Models);
  return server;
}

// Parts need digits but no fixed width, so "0:5" passes. Hour 24 is valid only with minute 0.
it.each([
  ["24:00", true],
  ["0:5", true],
  ["23:59", true],
  ["24:01", false],
  ["23:60", false],
  ["12", false],
  ["a:b", false],
])("%s as a time of day: %s", (text, isValid) => {
  expect(isTimeOfDay(text)).toBe(isValid);
});

it("a time field shows a stored time that isn't among its choices, and accepts it", () => {
  const field = ctlWidgetCreator.GetTimeEditor({ value: "08:15" });
  expect([field.text, field.isValid()]).toEqual(["08:15", true]);
});

it("without the module for job positions there are no choices, and a stored one is invalid", () => {
  setModels(new CModelMgr());
  const editor = ctlWidgetCreator.GetJobPositionEditor().GetOwner();
  editor.open();
  const form = new CConfig();
  form.WriteDWord("A", "Job", 3);
  const model = new (defineFormModel({ A: fieldSet("A", { Job: jobPositionField("Job") }) }))(form);
  expect([editor.state.matches, model.fields.A.Job.text]).toEqual([[], "<Invalid>"]);
});

it("a searchable picker can be used through its text field", () => {
  setModels(new CModelMgr());
  const rows: [number, string, string][] = [[7, "Ann", "a"]];
  const box = ctlWidgetCreator.GetUserEditor({ fnGetCmbData: () => rows, stSaveValueName: "!Who", bAddNone: true });
  box.SetValue({ value: 7 });
  expect([box.GetValue(), box.GetRawValue(), box.stSaveValueName]).toEqual([7, "Ann", "!Who"]);
  box.SetRawValue("Ann then");
  expect([box.GetOwner().state.text, box.fnSetRawValue()]).toEqual(["Ann then", "Ann then"]);
  const center = ctlWidgetCreator.GetCostCenterEditor({ stSaveValueName: "!Center", bAddNone: true });
  center.setValue("0");
  expect([center.text, center.stSaveValueName]).toEqual([lpk("<None>"), "!Center"]);
});

describe("a picker of earlier requests", () => {
  it("loads a page at each focus; the last page has no choice that loads more", async () => {
    const { offsets } = requests(45);
    const field = ctlWidgetCreator.GetWfeEditor({ bAddNone: true });
    // Only the "<None>" row is there; creating the field sends no request.
    expect([field.rows.length, offsets.length]).toEqual([1, 0]);
    await field.focus();
    // 32 rows are "<None>", 30 requests and the row that loads more.
    expect([field.rows.length, field.rows.at(-1)]).toEqual([32, [-1, lpk("More..."), ""]]);
    await field.focus();
    // The second page brings the other 15 requests and the extra row goes away: 1 + 45 = 46.
    expect([field.rows.length, field.rows.at(-1)?.[0], offsets]).toEqual([46, "45", [0, 30]]);
  });

  it("requests a page again if it failed to load", async () => {
    const server = requests(5);
    pageUi.showBox = () => {};
    const field = ctlWidgetCreator.GetWfeEditor();
    server.fails = true;
    await field.focus();
    server.fails = false;
    await field.focus();
    // Offset 0 twice: a failed load must not move the offset, or the first page would be skipped.
    expect([server.offsets, field.rows.length]).toEqual([[0, 0], 5]);
  });

  // A stored value makes the field read-only, so `focus` returns before it requests anything.
  it("is read-only for a stored request", async () => {
    const { offsets } = requests(5);
    const field = ctlWidgetCreator.GetWfeEditor({ value: "123456789012" });
    await field.focus();
    expect([field.state.readOnly, field.text, field.bNeedSetRefBy, offsets]).toEqual([
      true,
      "1234-5678-9012",
      false,
      [],
    ]);
  });

  it("marks the user's choice to be linked, but not the choice that loads more", async () => {
    requests(40);
    const changed: unknown[] = [];
    const field = ctlWidgetCreator.GetWfeEditor({ fnChange: (one) => changed.push(one.getValue()) });
    await field.focus();
    field.choose(field.rows.at(-1)!);
    expect([field.bNeedSetRefBy, field.getValue(), changed]).toEqual([false, "", []]);
    // Without a "<None>" row, index 2 holds the request with ID "3".
    field.choose(field.rows[2]!);
    expect([field.bNeedSetRefBy, field.getValue(), changed]).toEqual([true, "3", ["3"]]);
  });

  // The reset makes the second load start at 0 again, but the rows stay, so 5 + 5 = 10. The third
  // load asks for offset 30, as the offset grows by the page size and not by the 5 rows received.
  // It fails, so `fnCb` adds no second count.
  it("loads the first page again if the caller resets the offset, and calls `fnCb` only after a success", async () => {
    const server = requests(5);
    pageUi.showBox = () => {};
    const field = ctlWidgetCreator.GetWfeEditor();
    await field.fnLoadData();
    field.iQueryCondition.nOffset = null;
    const rowCounts: number[] = [];
    const fnCb = () => rowCounts.push(field.rows.length);
    await field.fnLoadData({ fnCb });
    server.fails = true;
    await field.fnLoadData({ fnCb });
    expect([server.offsets, rowCounts]).toEqual([[0, 0, 30], [10]]);
  });
});
