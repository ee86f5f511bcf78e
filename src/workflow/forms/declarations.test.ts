/** Request types as business modules declare them, with rows, totals and field types of their own. */
import { beforeEach, describe, expect, it } from "vitest";
import { parseTree } from "../../../server/for-tests/ini.ts";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { startPracticeClient } from "../../../server/for-tests/try-forms.ts";
import { CConfig } from "../../core/config.ts";
import type { FormContext } from "./field.ts";
import * as k from "./field-types.ts";
import { makeFieldType } from "./form-field.ts";
import { defineFormModel } from "./form-model.ts";
import { defineRequestType } from "./register-workflow.ts";

beforeEach(() => startPracticeClient());

const currencies = [
  { value: 1, text: "CNY" },
  { value: 2, text: "USD" },
];
/**
 * `o` is spread last, so each use can add `required` or `readOnly` while sharing the label and the
 * choices.
 */
const currency = (o: object) => k.choice("id", "Currency", { choices: () => currencies, ...o });

/**
 * Details has one row per expense line, saved under names of three digits. Subtotal has one row
 * per currency, saved under the currency's id, and `grows: false` because a rule fills it, not the
 * user. The last line of Details stays blank for the next entry.
 */
class CWftExpense extends defineFormModel({
  "Expense Info": k.fieldSet("Expense", { Category: k.choice("text", "Category", { required: true }) }),
  Details: k.fieldSet("Details", {
    Details_Grid: k.rowList(
      {
        "Sub-Category": k.choice("text", "Sub-Category", { required: true }),
        Begin: k.date("Begin", { required: true }),
        Currency: currency({ required: true }),
        Amount: k.number("double", "Amount", { required: true }),
      },
      { with: "Sub-Category", digits: 3, grows: ["Sub-Category", "Currency", "Amount"] },
    ),
  }),
  Subtotal: k.fieldSet("Subtotal", {
    Subtotal_Grid: k.rowList(
      {
        Currency: currency({ readOnly: true }),
        Subtotal: k.number("double", "Sum"),
        Personal: k.number("double", "Own"),
      },
      { with: "Currency", subkey: "Currency", key: "Currency", grows: false },
    ),
  }),
}) {}

const expense = defineRequestType({
  id: 1,
  title: "",
  model: CWftExpense,
  rules: {
    Details({ fields: { "Expense Info": head, Details, Subtotal }, on }) {
      const [lines, totals] = [Details.Details_Grid, Subtotal.Subtotal_Grid];
      // The function also runs for lines that are added later: the test finds these choices in
      // each new last line. They come from a function, so they use the category that was picked
      // after the form had opened.
      lines.each((line) => {
        line["Sub-Category"].choices = () => [
          { value: `${head.Category.value}-1`, text: `${head.Category.value} one` },
        ];
      });
      on([lines], () => {
        // The blank last line has no currency yet. Without the filter its null would get a row of
        // its own in the totals.
        const used = [...new Set(lines.rows.map((one) => one.Currency.value))].filter((id) => id !== null);
        const sum = (id: number) =>
          lines.rows.reduce((all, one) => all + (one.Currency.value === id ? (one.Amount.value ?? 0) : 0), 0);
        // Replaces the rows of totals as a whole, so a currency that no line uses any more loses
        // its row.
        totals.set(used.map((id) => ({ Currency: id, Subtotal: sum(id) })));
      });
    },
  },
});

/**
 * There is no column for Personal under Subtotal, which is why that field isn't present in the
 * rows of totals.
 */
const columns = () =>
  parseTree(`[Expense Info]
    Category:STRING=
    [Details]
    Sub-Category:STRING=
    Begin:QWORD=0
    Currency:DWORD=0
    Amount:FLOAT=0
    [Subtotal]
    Currency:DWORD=0
    Subtotal:FLOAT=0`);

describe("an expense claim", () => {
  it("adds rows while the user fills them in, and computes the totals", async () => {
    const model = new CWftExpense();
    const form = await openForm(expense, model, columns(), { isBlank: true });
    const { "Expense Info": head, Details, Subtotal } = model.fields;
    const lines = Details.Details_Grid;
    head.Category.input("Travel");
    // Each pass fills in the blank last line, and that makes the next one appear. The indexes run
    // from 0 to 100, so the last saved name is "100".
    for (let index = 0; index < 101; index += 1) {
      const line = lines.rows.at(-1)!;
      expect(line["Sub-Category"].choices[0]!.text).toBe("Travel one");
      line["Sub-Category"].input("Travel-1");
      line.Begin.input("2024-03-05");
      // Even indexes get currency 1 and odd ones 2. The line with index 7 is therefore in USD, and
      // its amount of 1.5 makes the two totals differ by more than their number of lines.
      line.Currency.input(1 + (index % 2));
      line.Amount.input(index === 7 ? 1.5 : 1);
    }
    // The 102nd line is the blank one. It isn't complete, and yet its empty required fields don't
    // make the check fail.
    expect([lines.rows.length, lines.complete.length, form.check()]).toEqual([102, 101, true]);
    const sums = Subtotal.Subtotal_Grid;
    // 51 even indexes with an amount of 1 give 51 CNY. Of the 50 odd ones, 49 have 1 and one has
    // 1.5, which gives 50.5 USD.
    expect(sums.rows.map((row) => [row.Currency.text, row.Subtotal.value, row.Personal.present])).toEqual([
      ["CNY", 51, false],
      ["USD", 50.5, false],
    ]);
    const sent = form.toTree();
    // The names count from "000", so "100" is the 101st line. The blank line would be "101" and
    // isn't saved.
    expect(["000", "099", "100", "101"].map((name) => sent.IsSubkeyExist(`Details\\${name}`))).toEqual([
      true,
      true,
      true,
      false,
    ]);
    expect(sent.ReadDouble("Subtotal\\Currency\\2", "Subtotal")).toBe(50.5);
    // Removing a line also runs the rule for the totals: 50.5 less 1.5 is 49.
    lines.remove(lines.rows[7]!);
    expect(sums.rows[1]!.Subtotal.value).toBe(49);
    lines.rows[0]!.Amount.input(null);
    // A line that has been begun must be finished: without its amount the check fails and moves
    // the focus there. Of 101 complete lines, one was removed and one is now incomplete, so 99
    // remain.
    expect([form.check(), form.focused === lines.rows[0]!.Amount, lines.complete.length]).toEqual([false, true, 99]);

    // the saved form has the same values when it is opened again
    const again = new CWftExpense();
    const stored = await openForm(expense, again, sent, { editable: false });
    expect(again.fields.Details.Details_Grid.rows.length).toBe(101);
    expect(again.fields.Details.Details_Grid.rows[7]!.Amount.value).toBe(1.5);
    expect(again.fields.Subtotal.Subtotal_Grid.rows.map((row) => row.Subtotal.value)).toEqual([51, 50.5]);
    // A form opened only for viewing contributes nothing when it is written out.
    expect(stored.toTree().IsEmpty()).toBe(true);
  });
});

/** A module's own field type: a duration in minutes, with the hours of a working day. */
const duration = (label: string, o: object) =>
  makeFieldType<{ minutes: number; day: number } | null>(
    {
      control: "text",
      read(tree, name) {
        const [minutes, day] = String(tree.ReadRawValue("", name) ?? "").split(",");
        // An empty or absent text splits into a single part, so `day` is undefined and the field
        // is empty. "90,8" becomes 90 minutes with a day of 8 hours.
        return day === undefined ? null : { minutes: Number(minutes), day: Number(day) };
      },
      write: (tree, name, value) => tree.WriteString("", name, value ? `${value.minutes},${value.day}` : ""),
      show: ({ minutes }) => `${minutes} minutes`,
    },
    label,
    o,
  );

/**
 * Position, Begin and "!Length" have no column of their own in the test's tree. `with` names the
 * column on which each depends instead. Begin starts at 540 minutes after midnight, which is
 * 09:00.
 */
class CWftShift extends defineFormModel({
  Employee: k.fieldSet("Now", {
    UID: k.userField("Employee"),
    Position: k.readOnlyText("Position", { with: "UID", name: "_Position", group: "Current State" }),
    Date: k.date("Date"),
    Begin: k.timeOfDay("Begin", { with: "Date", start: () => 540 }),
    "!Length": duration("Length", { with: "Date", legacyNames: "~LengthSaveRawValue" }),
  }),
}) {}

it("the options `group`, `name` and `with` determine a field's group, its name, and the column it needs", async () => {
  const type = defineRequestType({
    id: 2,
    title: "",
    model: CWftShift,
    rules: {
      Employee({ fields: { Employee: now }, on }) {
        on([now.UID], () => {
          now.Position.value = `of ${now.UID.value}`;
          now["!Length"].value = { minutes: 90, day: 8 };
        });
      },
    },
  });
  const model = new CWftShift();
  const form = await openForm(type, model, parseTree("[Employee]\nUID:DWORD=0\nDate:QWORD=0"), { isBlank: true });
  const { Employee: now } = model.fields;
  // `name` replaces the usual name made of section and field, and `group` moves Position out of
  // the section's group into one with its own title.
  expect(form.fieldGroups.map(({ title, fields }) => [title, fields.map(({ name }) => name)])).toEqual([
    ["Now", ["Employee_UID", "Employee_Date", "Employee_Begin", "Employee_!Length"]],
    ["Current State", ["_Position"]],
  ]);
  now.UID.input(2);
  expect([now.Position.text, now.Begin.text]).toEqual(["of 2", "09:00"]);
  const sent = form.toTree();
  expect(sent.ReadString("Employee", "!Length")).toBe("90,8");
  // The constructor reads the values straight from a tree, without a form being opened.
  const again = new CWftShift(sent);
  expect([again.fields.Employee["!Length"].value, again.fields.Employee.Begin.value]).toEqual([
    { minutes: 90, day: 8 },
    540,
  ]);
  // a form that an earlier version of the client has saved
  const older = new CWftShift(parseTree("[Employee]\nUID:DWORD=2\nDate:QWORD=0\n~~LengthSaveRawValue:STRING=60,8"));
  // This tree has no "!Length", so the value is found through the field's `legacyNames`.
  expect(older.fields.Employee["!Length"].value).toEqual({ minutes: 60, day: 8 });
});

it("sections can depend on the scheme's options", async () => {
  // `at` may be undefined, and then the model has no sections. Otherwise each name in the list
  // "Items" gives one section with a Score.
  const model = defineFormModel((at?: FormContext) =>
    Object.fromEntries(
      (at?.options.ReadVStr("", "Items") ?? []).map((name) => [
        name,
        k.fieldSet(name, { Score: k.number("dword", "Score") }),
      ]),
    ),
  );
  const options = new CConfig();
  options.WriteVStr("", "Items", ["Skill", "Manner"]);
  const live = new model();
  const form = await openForm(
    defineRequestType({ id: 3, title: "", model }),
    live,
    parseTree("[Skill]\nScore:DWORD=0\n[Manner]\nScore:DWORD=7"),
    {
      options,
    },
  );
  expect(form.fieldGroups.map(({ title }) => title)).toEqual(["Skill", "Manner"]);
  // Nobody has entered a score: the 7 came with the columns and must survive being read and
  // written again.
  expect(form.toTree().ReadDWord("Manner", "Score")).toBe(7);
});
