/** Sample of a company-defined form: a company event with a budget and two approval steps. It has a script of each kind. */
import { say } from "../../../server/say.ts";
import { type ColumnTree, columns } from "../../../server/trees.ts";
import { openListMarker } from "../../../src/workflow/model/records.ts";

type Value = ColumnTree[string];

/** A group of fields (`type` 0) or a list of rows (`type` 1). Fields are required unless they are `optional`. */
function group(sequence: number, type: 0 | 1, fields: Record<string, ColumnTree>): ColumnTree {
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
/** In lists, only a bool makes a column read-only. In groups, a number does, too. */
const readOnly: ColumnTree = { Readonly: ["bool", true], ...optional };

const event = say("活动|Event");
const purchases = say("采购|Purchases");
const travel = say("差旅|Travel");
const approval = say("经理审批|Manager Approval");
const date = say("日期|Date");
const organiser = say("负责人|Organizer");
const subject = say("主题|Subject");
const type = say("类型|Type");
const people = say("人数|People");
const perPerson = say("人均|Cost per Person");
const budget = say("预算|Budget");
const total = say("合计|Total");
const code = say("编号|Event Code");
const description = say("说明|Description");
const teamBuilding = say("团建|Team building");
const training = say("培训|Training");
const item = say("物品|Item");
const oneEach = say("按人数|One Each");
const quantity = say("数量|Quantity");
const price = say("单价|Price");
const amount = say("金额|Amount");
const approved = say("批准金额|Approved Amount");
const share = say("承担比例|Company Share (%)");
const paidByCompany = say("公司承担|Paid by the Company");
const [yes, no] = [say("是|Yes"), say("否|No")];

/** Returns script code for a field of the section "event". */
const ofEvent = (name: string): string => `form['${event}']['${name}']`;
/** Returns script code for a field in the same section or row as the script's own field. */
const own = (name: string): string => `iCfValues['${name}']`;

const eventFields = group(1, 0, {
  [subject]: field("text", { "On Blur": `${ofEvent(subject)} = ${ofEvent(subject)}.trim()` }),
  [type]: field(["texts", [teamBuilding, training, say("客户会议|Customer meeting"), openListMarker]], {
    "On Changed": `${ofEvent(perPerson)} = { '${teamBuilding}': 200, '${training}': 80 }[${ofEvent(type)}] ?? ${ofEvent(perPerson)}`,
  }),
  [date]: field("text", editor("date")),
  [organiser]: field("dword", editor("employee")),
  [say("部门|Department")]: field("text", editor("department"), optional),
  [say("城市|City")]: field("dword", editor("site"), optional),
  [say("场地|Venue")]: field("dword", editor("place"), optional),
  [people]: field(["dword", 10]),
  [perPerson]: field(["double", 200]),
  [say("汇率|Exchange Rate")]: field(["double", 0.1375], {}, { Precision: ["dword", 4], ...optional }),
  [budget]: field(
    "double",
    {
      "On Inner Updated": `${own(people)} * ${own(perPerson)}`,
      "New Render": "(sum) => Math.ceil(sum / 100) * 100",
    },
    readOnly,
  ),
  [total]: field(
    "double",
    {
      "On Outer Updated": `${ofEvent(total)} = [...form['${purchases}'], ...form['${travel}']].reduce((sum, row) => sum + row['${amount}'], 0)`,
    },
    { Readonly: ["dword", 1], ...optional },
  ),
  [code]: field("text", { "On Key Down": `${ofEvent(code)} = ${ofEvent(code)}.toUpperCase()` }, optional),
  [description]: field(
    "text",
    { "On Focus": `${ofEvent(description)} ||= ${ofEvent(type)} + '${say("：|: ")}'` },
    optional,
  ),
});

const quantityFor = (rows: string) =>
  `for (const row of form['${rows}']) if (row['${oneEach}'] === '${yes}') row['${quantity}'] = ${ofEvent(people)}`;
const amountField = field("double", { "On Inner Updated": `${own(quantity)} * ${own(price)}` }, readOnly);
const [piece, set, bottle, box] = ["件|Piece", "套|Set", "瓶|Bottle", "箱|Box"].map(say);

const purchaseRows = group(2, 1, {
  [item]: field("text"),
  [say("规格|Unit")]: field(
    ["texts", [piece, set]],
    {
      "On Inner Updated": `/水|饮料|water|drink/i.test(${own(item)}) ? ['${bottle}', '${box}'] : ['${piece}', '${set}']`,
    },
    optional,
  ),
  [oneEach]: field(["texts", [yes, no]], {}, optional),
  [quantity]: field("dword", { "On Outer Updated": quantityFor(purchases) }),
  [price]: field("double", {}, { Precision: ["dword", 2] }),
  [amount]: amountField,
});

const travelRows = group(3, 1, {
  [say("行程|Trip")]: field("text"),
  [oneEach]: field(["texts", [yes, no]], {}, optional),
  [quantity]: field("dword", { "On Outer Updated": quantityFor(travel) }),
  [price]: field("double"),
  [amount]: amountField,
});

const approvalFields = group(1, 0, {
  [approved]: field("double"),
  [share]: field(["dword", 100]),
  [paidByCompany]: field("double", { "On Inner Updated": `${own(approved)} * ${own(share)} / 100` }, readOnly),
});

const bookingFields = group(1, 0, {
  [say("场地确认|Venue")]: field(["texts", [say("已预订|Booked"), say("待预订|To be booked")]]),
  [say("联系人|Contact")]: field("dword", editor("employee"), optional),
});

const eventPath = `Fields\\\\${event}\\\\Vars`;

export const eventOptions = columns({
  "Could be Revoked": ["bool", true],
  "Bend Processor": "text",
  Fields: {
    0: { [event]: eventFields, [purchases]: purchaseRows, [travel]: travelRows },
    1: { [approval]: approvalFields },
    2: { [say("行政登记|Booking")]: bookingFields },
  },
  "Fend Processor": {
    "Before Submit": [
      "text",
      `({ cfgFormData }) => {
        const read = (name) => cfgFormData.ReadDouble("${eventPath}", name);
        if (read("${total}") > read("${budget}")) return false;
        if (cfgFormData.ReadString("${eventPath}", "${code}") === "") {
          cfgFormData.WriteString("${eventPath}", "${code}", "HD-" + read("${budget}"));
        }
      }`,
    ],
    "After Submitted": ["text", "() => 0"],
    "Before Approve": [
      "text",
      `({ cfgFormData, bIsApprove }) => {
        const path = "Fields\\\\${approval}\\\\Vars";
        return !bIsApprove || !cfgFormData.IsSubkeyExist(path) || cfgFormData.ReadDouble(path, "${paidByCompany}") > 0;
      }`,
    ],
    "After Approved": ["text", "({ bIsApprove }) => bIsApprove"],
    "On Finished": ["text", "({ bIsApprove }) => bIsApprove"],
  },
});

/** A stored event request. */
export const springOuting = columns({
  "Basic Info": { Day: ["qword", "1709596800000000"] },
  Fields: {
    [event]: {
      Type: "dword",
      Vars: {
        [subject]: ["text", say("春季团建|Spring outing")],
        [type]: ["text", teamBuilding],
        [date]: ["text", "2024-03-20"],
        [organiser]: ["dword", 5],
        [people]: ["dword", 30],
        [perPerson]: ["double", 200],
        [budget]: ["double", 6000],
        [total]: ["double", 105],
      },
    },
    [purchases]: {
      Type: ["dword", 1],
      "0000": {
        Vars: {
          [item]: ["text", say("饮料|Drinks")],
          [quantity]: ["dword", 30],
          [price]: ["double", 3.5],
          [amount]: ["double", 105],
        },
      },
    },
  },
});
