/** Sample of a company-defined form: a company event with a budget and two approval steps. It has a script of each kind. */
import { localize } from "../../../server/localize.ts";
import { type ColumnTree, makeColumnTree } from "../../../server/trees.ts";
import { otherValuesAllowedMarker } from "../../../src/workflow/model/records.ts";

/**
 * An entry of a column tree. The entries below are a bare type name such as "text", a pair of a
 * type and a value, or a nested tree.
 */
type ColumnValue = ColumnTree[string];

/** A group of fields (`type` 0) or a list of rows (`type` 1). Fields are required unless they have `optionalFieldOptions`. */
function makeSectionDefinition(sequence: number, type: 0 | 1, fields: Record<string, ColumnTree>): ColumnTree {
  // Numbers the fields in the order they are written: the first gets "10", the second "11".
  // Starting at 10 keeps two digits for up to 90 fields, so the numbers sort the same as text and
  // as numbers. The field's own columns are spread last, so a Sequence given there would win.
  const numberedFields = Object.entries(fields).map(([name, field], index) => [
    name,
    { Sequence: ["text", String(index + 10)], ...field },
  ]);
  return { Type: ["dword", type], Sequence: ["text", String(sequence)], ...Object.fromEntries(numberedFields) };
}

/**
 * `value` sets the column type and, as a pair, also the preset: "text" starts without one, while
 * ["dword", 10] brings 10. Scripts go under Processors by the name of their event, and these names
 * must match exactly, because FormScripts looks up "On Changed", "New Render" and others by name.
 * Processors comes last, so one passed in `otherColumns` would be replaced.
 */
const makeFieldDefinition = (
  value: ColumnValue,
  scripts: Record<string, string> = {},
  otherColumns: ColumnTree = {},
): ColumnTree => ({
  Value: value,
  ...otherColumns,
  Processors: Object.fromEntries(Object.entries(scripts).map(([name, script]) => [name, ["text", script]])),
});
/**
 * The script evaluates to a function, and the field's editor is described by the object which that
 * function returns. `kind` is pasted between double quotes, so it must not contain one.
 */
const makeEditorScript = (kind: string): Record<string, string> => ({ "New Editor": `() => ({ kind: "${kind}" })` });
/**
 * Pass this as the third argument of `makeFieldDefinition`, or spread it there next to other
 * columns such as Precision.
 */
const optionalFieldOptions: ColumnTree = { AllowBlank: ["bool", true] };
/** In lists, only a bool makes a column read-only. In groups, a number does, too. */
const readOnlyFieldOptions: ColumnTree = { Readonly: ["bool", true], ...optionalFieldOptions };

/**
 * Each label is also the key of its section or field, in the definitions, in the script code and
 * in the stored sample. Use these constants everywhere, so that the keys agree in either language.
 * Most are pasted into script code between quotes, so an apostrophe or a backslash in a label
 * would break the scripts.
 */
const eventLabel = localize("活动|Event");
const purchasesLabel = localize("采购|Purchases");
const travelLabel = localize("差旅|Travel");
const approvalLabel = localize("经理审批|Manager Approval");
const dateLabel = localize("日期|Date");
const organiserLabel = localize("负责人|Organizer");
const subjectLabel = localize("主题|Subject");
const typeLabel = localize("类型|Type");
const peopleLabel = localize("人数|People");
const perPersonLabel = localize("人均|Cost per Person");
const budgetLabel = localize("预算|Budget");
const totalLabel = localize("合计|Total");
const eventCodeLabel = localize("编号|Event Code");
const descriptionLabel = localize("说明|Description");
const teamBuildingLabel = localize("团建|Team building");
const trainingLabel = localize("培训|Training");
const itemLabel = localize("物品|Item");
const oneItemPerPersonLabel = localize("按人数|One Each");
const quantityLabel = localize("数量|Quantity");
const priceLabel = localize("单价|Price");
const amountLabel = localize("金额|Amount");
const approvedAmountLabel = localize("批准金额|Approved Amount");
const companyShareLabel = localize("承担比例|Company Share (%)");
const paidByCompanyLabel = localize("公司承担|Paid by the Company");
/**
 * The quantity scripts compare a row's answer with the text of `yes`, so the choices and the
 * scripts must share these constants.
 */
const [yes, no] = [localize("是|Yes"), localize("否|No")];

/** Returns script code for a field of the section "event". */
const codeOfEventField = (name: string): string => `form['${eventLabel}']['${name}']`;
/** Returns script code for a field in the same section or row as the script's own field. */
const codeOfFieldInSameSection = (name: string): string => `iCfValues['${name}']`;

/**
 * Two styles of script meet here. Those on events assign to `form`, and FormScripts copies the
 * changed values back into the fields. The "On Inner Updated" formulas only return a value
 * computed from `iCfValues`. With 10 people at 200 each, the budget is 2000. Choosing the training
 * type sets the cost to 80, so 7 people give 560, which "New Render" rounds up to 600. A type
 * without a listed cost keeps the current one because of `??`. The total adds up the amounts of
 * both lists after another section has changed.
 */
const eventSection = makeSectionDefinition(1, 0, {
  [subjectLabel]: makeFieldDefinition("text", {
    "On Blur": `${codeOfEventField(subjectLabel)} = ${codeOfEventField(subjectLabel)}.trim()`,
  }),
  [typeLabel]: makeFieldDefinition(
    ["texts", [teamBuildingLabel, trainingLabel, localize("客户会议|Customer meeting"), otherValuesAllowedMarker]],
    {
      "On Changed": `${codeOfEventField(perPersonLabel)} = { '${teamBuildingLabel}': 200, '${trainingLabel}': 80 }[${codeOfEventField(typeLabel)}] ?? ${codeOfEventField(perPersonLabel)}`,
    },
  ),
  [dateLabel]: makeFieldDefinition("text", makeEditorScript("date")),
  [organiserLabel]: makeFieldDefinition("dword", makeEditorScript("employee")),
  [localize("部门|Department")]: makeFieldDefinition("text", makeEditorScript("department"), optionalFieldOptions),
  [localize("城市|City")]: makeFieldDefinition("dword", makeEditorScript("site"), optionalFieldOptions),
  [localize("场地|Venue")]: makeFieldDefinition("dword", makeEditorScript("place"), optionalFieldOptions),
  [peopleLabel]: makeFieldDefinition(["dword", 10]),
  [perPersonLabel]: makeFieldDefinition(["double", 200]),
  [localize("汇率|Exchange Rate")]: makeFieldDefinition(
    ["double", 0.1375],
    {},
    { Precision: ["dword", 4], ...optionalFieldOptions },
  ),
  [budgetLabel]: makeFieldDefinition(
    "double",
    {
      "On Inner Updated": `${codeOfFieldInSameSection(peopleLabel)} * ${codeOfFieldInSameSection(perPersonLabel)}`,
      "New Render": "(sum) => Math.ceil(sum / 100) * 100",
    },
    readOnlyFieldOptions,
  ),
  [totalLabel]: makeFieldDefinition(
    "double",
    {
      "On Outer Updated": `${codeOfEventField(totalLabel)} = [...form['${purchasesLabel}'], ...form['${travelLabel}']].reduce((sum, row) => sum + row['${amountLabel}'], 0)`,
    },
    { Readonly: ["dword", 1], ...optionalFieldOptions },
  ),
  [eventCodeLabel]: makeFieldDefinition(
    "text",
    { "On Key Down": `${codeOfEventField(eventCodeLabel)} = ${codeOfEventField(eventCodeLabel)}.toUpperCase()` },
    optionalFieldOptions,
  ),
  [descriptionLabel]: makeFieldDefinition(
    "text",
    { "On Focus": `${codeOfEventField(descriptionLabel)} ||= ${codeOfEventField(typeLabel)} + '${localize("：|: ")}'` },
    optionalFieldOptions,
  ),
});

/**
 * Returns code that copies the number of people into the quantity of each row answered with `yes`,
 * and leaves other rows alone. With 30 people, such a row gets 30. It is queued when a different
 * section changes. Running it again with the same number changes no value, so sections that
 * trigger each other come to rest.
 */
const makeQuantityScript = (rows: string) =>
  `for (const row of form['${rows}']) if (row['${oneItemPerPersonLabel}'] === '${yes}') row['${quantityLabel}'] = ${codeOfEventField(peopleLabel)}`;
/**
 * Both lists share this definition, so both need columns with exactly these quantity and price
 * labels. `iCfValues` holds the values of a single row here: 30 pieces at 3.5 give 105.
 */
const amountFieldDefinition = makeFieldDefinition(
  "double",
  { "On Inner Updated": `${codeOfFieldInSameSection(quantityLabel)} * ${codeOfFieldInSameSection(priceLabel)}` },
  readOnlyFieldOptions,
);
const [piece, set, bottle, box] = ["件|Piece", "套|Set", "瓶|Bottle", "箱|Box"].map(localize);

/**
 * The formula of the unit returns an array, which FormScripts takes as the choices of a list cell
 * and not as its value. The item "Drinks" matches the pattern and gets bottle and box. An item
 * that doesn't match gets piece and set, the same as the preset choices. The pattern has words of
 * both languages, because users type the item freely.
 */
const purchasesSection = makeSectionDefinition(2, 1, {
  [itemLabel]: makeFieldDefinition("text"),
  [localize("规格|Unit")]: makeFieldDefinition(
    ["texts", [piece, set]],
    {
      "On Inner Updated": `/水|饮料|water|drink/i.test(${codeOfFieldInSameSection(itemLabel)}) ? ['${bottle}', '${box}'] : ['${piece}', '${set}']`,
    },
    optionalFieldOptions,
  ),
  [oneItemPerPersonLabel]: makeFieldDefinition(["texts", [yes, no]], {}, optionalFieldOptions),
  [quantityLabel]: makeFieldDefinition("dword", { "On Outer Updated": makeQuantityScript(purchasesLabel) }),
  [priceLabel]: makeFieldDefinition("double", {}, { Precision: ["dword", 2] }),
  [amountLabel]: amountFieldDefinition,
});

/**
 * The rows need the same amount label as the purchases, because the event's total reads it from
 * both lists. The quantity script is made anew, because the name of the list is part of its code.
 */
const travelSection = makeSectionDefinition(3, 1, {
  [localize("行程|Trip")]: makeFieldDefinition("text"),
  [oneItemPerPersonLabel]: makeFieldDefinition(["texts", [yes, no]], {}, optionalFieldOptions),
  [quantityLabel]: makeFieldDefinition("dword", { "On Outer Updated": makeQuantityScript(travelLabel) }),
  [priceLabel]: makeFieldDefinition("double"),
  [amountLabel]: amountFieldDefinition,
});

/**
 * An approved amount of 500 with a share of 80 gives 400. The share is preset to 100, so at first
 * the company pays the whole approved amount. "Before Approve" below reads this result by its
 * label.
 */
const approvalSection = makeSectionDefinition(1, 0, {
  [approvedAmountLabel]: makeFieldDefinition("double"),
  [companyShareLabel]: makeFieldDefinition(["dword", 100]),
  [paidByCompanyLabel]: makeFieldDefinition(
    "double",
    {
      "On Inner Updated": `${codeOfFieldInSameSection(approvedAmountLabel)} * ${codeOfFieldInSameSection(companyShareLabel)} / 100`,
    },
    readOnlyFieldOptions,
  ),
});

/**
 * This section has no formulas. The venue must be chosen, while the contact may stay blank.
 */
const bookingSection = makeSectionDefinition(1, 0, {
  [localize("场地确认|Venue")]: makeFieldDefinition([
    "texts",
    [localize("已预订|Booked"), localize("待预订|To be booked")],
  ]),
  [localize("联系人|Contact")]: makeFieldDefinition("dword", makeEditorScript("employee"), optionalFieldOptions),
});

/**
 * The backslashes are escaped twice, because the path is pasted into a string inside script code.
 * Four here become two in that code and one when it runs, as in Fields\Event\Vars.
 */
const eventValuesPath = `Fields\\\\${eventLabel}\\\\Vars`;

/**
 * `Fields` groups the sections by step: 0 for the request itself, 1 and 2 for the approval steps.
 * "Before Submit" returns false if the total exceeds the budget; an equal total passes. Only after
 * that check does it fill an empty event code, so a budget of 6000 gives "HD-6000". "Before
 * Approve" returns true for a rejection or if no approval values are stored; otherwise the
 * company's part must be above 0.
 */
export const eventSchemeOptions = makeColumnTree({
  "Could be Revoked": ["bool", true],
  "Bend Processor": "text",
  Fields: {
    0: { [eventLabel]: eventSection, [purchasesLabel]: purchasesSection, [travelLabel]: travelSection },
    1: { [approvalLabel]: approvalSection },
    2: { [localize("行政登记|Booking")]: bookingSection },
  },
  "Fend Processor": {
    "Before Submit": [
      "text",
      `({ cfgFormData }) => {
        const read = (name) => cfgFormData.ReadDouble("${eventValuesPath}", name);
        if (read("${totalLabel}") > read("${budgetLabel}")) return false;
        if (cfgFormData.ReadString("${eventValuesPath}", "${eventCodeLabel}") === "") {
          cfgFormData.WriteString("${eventValuesPath}", "${eventCodeLabel}", "HD-" + read("${budgetLabel}"));
        }
      }`,
    ],
    "After Submitted": ["text", "() => 0"],
    "Before Approve": [
      "text",
      `({ cfgFormData, bIsApprove }) => {
        const path = "Fields\\\\${approvalLabel}\\\\Vars";
        return !bIsApprove || !cfgFormData.IsSubkeyExist(path) || cfgFormData.ReadDouble(path, "${paidByCompanyLabel}") > 0;
      }`,
    ],
    "After Approved": ["text", "({ bIsApprove }) => bIsApprove"],
    "On Finished": ["text", "({ bIsApprove }) => bIsApprove"],
  },
});

/** A stored event request. */
export const springOutingForm = makeColumnTree({
  "Basic Info": { Day: ["qword", "1709596800000000"] },
  Fields: {
    [eventLabel]: {
      Type: "dword",
      Vars: {
        [subjectLabel]: ["text", localize("春季团建|Spring outing")],
        [typeLabel]: ["text", teamBuildingLabel],
        [dateLabel]: ["text", "2024-03-20"],
        [organiserLabel]: ["dword", 5],
        [peopleLabel]: ["dword", 30],
        [perPersonLabel]: ["double", 200],
        [budgetLabel]: ["double", 6000],
        [totalLabel]: ["double", 105],
      },
    },
    [purchasesLabel]: {
      Type: ["dword", 1],
      "0000": {
        Vars: {
          [itemLabel]: ["text", localize("饮料|Drinks")],
          [quantityLabel]: ["dword", 30],
          [priceLabel]: ["double", 3.5],
          [amountLabel]: ["double", 105],
        },
      },
    },
  },
});
