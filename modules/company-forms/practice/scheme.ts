/** A company's own form on the practice server: an event with its budget, two approval steps, and scripts of every kind. */
import { type ColumnTree, columns } from "../../../server/trees.ts";

type Value = ColumnTree[string];

/** Fields stand in the order in which they are given; what is not said needs an answer. */
function set(sequence: number, type: 0 | 1, fields: Record<string, ColumnTree>): ColumnTree {
  const numbered = Object.entries(fields).map(([name, field], index) => [
    name,
    { Sequence: ["text", String(index + 10)], ...field },
  ]);
  return { Type: ["dword", type], Sequence: ["text", String(sequence)], ...Object.fromEntries(numbered) };
}

const field = (Value: Value, scripts: Record<string, string> = {}, rest: ColumnTree = {}): ColumnTree => ({
  Value,
  ...rest,
  Processors: Object.fromEntries(Object.entries(scripts).map(([name, script]) => [name, ["text", script]])),
});
const editor = (kind: string): Record<string, string> => ({ "New Editor": `() => ({ kind: "${kind}" })` });
const optional: ColumnTree = { AllowBlank: ["bool", true] };
/** Of a form any value that stands for yes; of lines only a truth value. */
const readOnly: ColumnTree = { Readonly: ["bool", true], ...optional };

const event = set(1, 0, {
  主题: field("text", { "On Blur": "form.活动.主题 = form.活动.主题.trim()" }),
  类型: field(["texts", ["团建", "培训", "客户会议", "..."]], {
    "On Changed": "form.活动.人均 = { 团建: 200, 培训: 80 }[form.活动.类型] ?? form.活动.人均",
  }),
  日期: field("text", editor("date")),
  负责人: field("dword", editor("employee")),
  部门: field("text", editor("department"), optional),
  城市: field("dword", editor("site"), optional),
  场地: field("dword", editor("place"), optional),
  人数: field(["dword", 10]),
  人均: field(["double", 200]),
  汇率: field(["double", 0.1375], {}, { Precision: ["dword", 4], ...optional }),
  预算: field(
    "double",
    { "On Inner Updated": "iCfValues.人数 * iCfValues.人均", "New Render": "(sum) => Math.ceil(sum / 100) * 100" },
    readOnly,
  ),
  合计: field(
    "double",
    {
      "On Outer Updated": "form.活动.合计 = [...form.采购, ...form.差旅].reduce((sum, line) => sum + line.金额, 0)",
    },
    { Readonly: ["dword", 1], ...optional },
  ),
  编号: field("text", { "On Key Down": "form.活动.编号 = form.活动.编号.toUpperCase()" }, optional),
  说明: field("text", { "On Focus": "form.活动.说明 ||= form.活动.类型 + '：'" }, optional),
});

const perHead = (name: string) =>
  `for (const line of form.${name}) if (line.按人数 === "是") line.数量 = form.活动.人数`;
const amount = field("double", { "On Inner Updated": "iCfValues.数量 * iCfValues.单价" }, readOnly);

const purchases = set(2, 1, {
  物品: field("text"),
  规格: field(
    ["texts", ["件", "套"]],
    { "On Inner Updated": "/水|饮料/.test(iCfValues.物品) ? ['瓶', '箱'] : ['件', '套']" },
    optional,
  ),
  按人数: field(["texts", ["是", "否"]], {}, optional),
  数量: field("dword", { "On Outer Updated": perHead("采购") }),
  单价: field("double", {}, { Precision: ["dword", 2] }),
  金额: amount,
});

const travel = set(3, 1, {
  行程: field("text"),
  按人数: field(["texts", ["是", "否"]], {}, optional),
  数量: field("dword", { "On Outer Updated": perHead("差旅") }),
  单价: field("double"),
  金额: amount,
});

const review = set(1, 0, {
  批准金额: field("double"),
  承担比例: field(["dword", 100]),
  公司承担: field("double", { "On Inner Updated": "iCfValues.批准金额 * iCfValues.承担比例 / 100" }, readOnly),
});

const booking = set(1, 0, {
  场地确认: field(["texts", ["已预订", "待预订"]]),
  联系人: field("dword", editor("employee"), optional),
});

const budget = "Fields\\\\活动\\\\Vars";

export const eventOptions = columns({
  "Could be Revoked": ["bool", true],
  "Bend Processor": "text",
  Fields: { 0: { 活动: event, 采购: purchases, 差旅: travel }, 1: { 经理审批: review }, 2: { 行政登记: booking } },
  "Fend Processor": {
    "Before Submit": [
      "text",
      `({ cfgFormData }) => {
        const read = (name) => cfgFormData.ReadDouble("${budget}", name);
        if (read("合计") > read("预算")) return false;
        if (cfgFormData.ReadString("${budget}", "编号") === "") cfgFormData.WriteString("${budget}", "编号", "HD-" + read("预算"));
      }`,
    ],
    "After Submitted": ["text", "() => 0"],
    "Before Approve": [
      "text",
      `({ cfgFormData, bIsApprove }) => {
        const path = "Fields\\\\经理审批\\\\Vars";
        return !bIsApprove || !cfgFormData.IsSubkeyExist(path) || cfgFormData.ReadDouble(path, "公司承担") > 0;
      }`,
    ],
    "After Approved": ["text", "({ bIsApprove }) => bIsApprove"],
    "On Finished": ["text", "({ bIsApprove }) => bIsApprove"],
  },
});
