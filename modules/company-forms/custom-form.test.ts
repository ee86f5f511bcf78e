import { beforeEach, describe, expect, it, vi } from "vitest";
import { CConfig } from "#records";
import mainPack from "../../lpk/en/main/shell.json";
import { answerInProcess } from "../../server/in-process.ts";
import { type ColumnTree, columns } from "../../server/trees.ts";
import { setMainPack } from "../../src/app/lpk.ts";
import { models, setModels } from "../../src/app/models.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import { CModelMgr } from "../../src/model/model-mgr.ts";
import { LiveForm } from "../../src/workflow/forms/engine.ts";
import type { Field, Rows, Setting } from "../../src/workflow/forms/field.ts";
import { CWorkFlow } from "../../src/workflow/model/workflow.ts";
import { withWorkflowModels } from "../../src/workflow/model/workflow-models.ts";
import { CWftCustom, customWorkflow } from "./custom-form.ts";
import pack from "./lpk/en/main.json";
import { eventOptions } from "./practice-scheme.ts";

const reported = vi.hoisted(() => [] as string[]);
vi.mock("../../src/core/rethrow.ts", async (original) => ({
  ...(await original<object>()),
  rethrowLater: (error: unknown) => reported.push(String(error)),
}));

beforeEach(async () => {
  reported.length = 0;
  setMainPack(new CLangPack({ ...mainPack, ...pack }));
  answerInProcess([]);
  setModels(withWorkflowModels(new CModelMgr()));
  await models().BatchRetriveList();
});

async function open(form: CConfig, o: Partial<Setting> = {}) {
  const { options = eventOptions, editable = true, level = 0, isNew = false } = o;
  const tree = form.Export();
  if (editable) customWorkflow.complete!(tree, options, level);
  const setting = { isNew, editable, level, options, request: CWorkFlow.begin(1), models: models(), trees: [tree] };
  const live = new LiveForm(customWorkflow as never, new CWftCustom() as never, setting, "");
  await live.build(isNew);
  const field = (name: string) => live.find(name) as Field;
  const cells = (set: string, line: number) => {
    const { items } = live.find(`Fields\\${set}_Lines`) as Rows;
    return Object.fromEntries(Object.entries(items[line]!).map(([key, cell]) => [key.slice(5), cell as Field]));
  };
  return { live, field, cells };
}
const begin = (options = eventOptions) => open(new CConfig(), { options, isNew: true });

describe("a form that a company has designed", () => {
  it("shows its fields in their order, as their types and editors say, with what they begin with", async () => {
    const { live, cells } = await begin();
    const shown = (fields: Field[]) => fields.map(({ label, control, text }) => `${label} ${control} ${text}`.trim());
    expect(live.groups.map(({ title }) => title)).toEqual(["活动", "采购", "差旅"]);
    expect(shown(live.groups[0]!.fields as Field[])).toEqual([
      "主题 area",
      "类型 combo 团建",
      "日期 day",
      "负责人 user",
      "部门 department",
      "城市 site",
      "场地 place",
      "人数 number 10",
      "人均 number 200.00",
      "汇率 number 0.1375",
      "预算 number 2000",
      "合计 number 0.00",
      "编号 area",
      "说明 area",
    ]);
    expect(shown(Object.values(cells("采购", 0)))).toEqual([
      "物品 area",
      "规格 choice",
      "按人数 choice",
      "数量 number",
      "单价 number",
      "金额 number",
    ]);
    expect(reported).toEqual([]);
  });
});
