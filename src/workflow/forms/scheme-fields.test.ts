/** A list whose columns a scheme defines. Each row computes its own formulas. */
import { beforeEach, expect, it, vi } from "vitest";
import { openForm } from "../../../server/for-tests/open-form.ts";
import { startPracticeClient } from "../../../server/for-tests/try-forms.ts";
import { CConfig } from "../../core/config.ts";
import { CWorkFlow } from "../model/workflow.ts";
import { computeFields } from "../scripts/computed-fields.ts";
import { loadScriptRunner, type ScriptRunner, ScriptTimeout } from "../scripts/scripts.ts";
import type { Field, Form, FormContext, Rows } from "./field.ts";
import { fieldSet, rowList, userField } from "./field-types.ts";
import { asFormField } from "./form-field.ts";
import { defineFormModel } from "./form-model.ts";
import { makeSchemeScriptInputs, resultText, schemeFields, schemeFieldType } from "./scheme-fields.ts";

// Opens forms whose fields come from the types of values in a tree, and checks what their formulas
// compute, show and send. The first test uses a list, for which `columnsOf`, `model` and
// `sheetRules` supply the cells and the rules of each row. Most others use `formWith`, which puts
// a number and formulas into the section "Additional Fields". They enter values, wait with
// `isReadyToSave` where a formula may still have to run again, and read the fields or the tree to
// be sent.
beforeEach(() => startPracticeClient());

/**
 * The model and the rules both get their columns from here, so their names match. Without an open
 * form there are none.
 */
const columnsOf = (at?: FormContext) => schemeFields(at?.options.getSubkeyOrEmpty("Vars") ?? new CConfig());
/**
 * The prefix in a cell's name makes it a value in the subkey "Vars" of its row, which is where the
 * test looks for it in the sent tree.
 */
const model = defineFormModel((at?: FormContext) => ({
  Sheet: fieldSet("Sheet", {
    Grid: rowList({
      Employee: userField("Employee", { required: true }),
      ...Object.fromEntries(columnsOf(at).map((one) => [`Vars\\${one.name}`, schemeFieldType(one, one.name)])),
    }),
  }),
}));
/**
 * Set by the form's `load`, and read only when a listener runs.
 */
let scripts: ScriptRunner;

function sheetRules(form: Form): void {
  const fields = columnsOf(form);
  const grid = form.fields.Sheet!.Grid as unknown as Rows;
  // Also runs for rows added later. Each row gets a listener of its own, which reads and writes
  // only the cells of this row.
  grid.each((row) => {
    const cell = (name: string) => row[`Vars\\${name}`] as Field;
    form.on(
      fields.map(({ name }) => cell(name)),
      () => {
        // Read again at each event, so that formulas get the current values.
        const values = Object.fromEntries(fields.map(({ name }) => [name, cell(name).value]));
        // The cell shows the formatted text, but the result is returned as it is, so a number
        // stays a number.
        const show = ({ name }: { name: string }, result: unknown) => {
          cell(name).value = resultText(result);
          return result;
        };
        const computed = fields.filter(({ expression }) => expression !== "");
        computeFields(scripts, {
          fields: computed,
          inputs: { ...makeSchemeScriptInputs(form), row: values },
          values: "row",
          show,
        });
      },
    );
  });
}

it("a scheme's columns become fields by their types, and formulas are computed for each row", async () => {
  const options = new CConfig();
  options.WriteDouble("Vars", "Hours", 0);
  options.WriteVStr("Vars", "Place", ["", "Office", "..."]);
  options.WriteString("Vars", "Pay", "row.Hours * cfgWfs.ReadDWord('CUST', 'Rate')", true);
  // The formula reads this from the scheme, not from the row: `options` becomes the subkey "CUST"
  // of the tree passed as `cfgWfs`.
  options.WriteDWord("", "Rate", 3);
  const scheme = new CConfig();
  scheme.Replace("CUST", options);
  const response = new CConfig();
  response.Replace("Scheme Info", scheme);
  const form = new CConfig();
  // Gives the section the column, without which the row would have no such cell.
  form.WriteDWord("Sheet", "Employee", 0);
  const declared = {
    id: 1,
    title: "",
    model,
    load: async () => {
      scripts = await loadScriptRunner();
    },
    rules: { Sheet: sheetRules },
  };
  const request = new CWorkFlow("7", response);
  const live = await openForm(declared, new model(), form, { isBlank: true, isNew: false, options, request });
  const grid = live.fields.Sheet!.Grid as unknown as Rows;
  // A function, because input changes the list: it has to be read again to find the added rows.
  const cells = () => grid.rows.map((row) => Object.values(row) as Field[]);
  // The double becomes a number field, the list with "..." a combo box that accepts other values,
  // and the formula a text that can't be edited.
  expect(cells()[0]!.map(({ control, readOnly }) => [control, readOnly])).toEqual([
    ["user", false],
    ["number", false],
    ["combo", false],
    ["text", true],
  ]);
  cells()[0]![0]!.input(2);
  cells()[0]![1]!.input(2.5);
  // This row exists only because the input above has filled the first one.
  cells()[1]![1]!.input(4);
  // 2.5 * 3 is 7.5 and 4 * 3 is 12. The third row was added by the input in the second, and
  // nothing has been entered there, so its formula hasn't run.
  expect(cells().map((row) => row.at(-1)!.value)).toEqual(["7.5", "12", ""]);
  const sent = live.toTree().ObtainSubkey("Sheet\\0000\\Vars");
  expect([sent.ReadDouble("", "Hours"), sent.ReadString("", "Pay")]).toEqual([2.5, "7.5"]);
  // The second row has hours but no employee, which is required. The blank third row lacks one
  // too, but isn't reported.
  expect(live.firstMissingCells).toEqual([cells()[1]![0]]);
});

/** Opens a form whose scheme defines a number and the given formulas. */
function formWith(name: string, begins: number, formulas: Record<string, string>, isBlank = true) {
  const form = new CConfig();
  form.WriteDouble("Additional Fields", name, begins);
  // The last argument marks the text as a formula and not as a plain text.
  for (const [total, text] of Object.entries(formulas)) form.WriteString("Additional Fields", total, text, true);
  const empty = defineFormModel({});
  return openForm({ id: 1, title: "", model: empty }, new empty(), form, { isBlank, isNew: true });
}

it("a formula that has timed out once is computed again before the form is saved", async () => {
  // Endless if the price is 1; otherwise the result is twice the price.
  const live = await formWith("Price", 0, { Total: "while (iAdValues.Price === 1); iAdValues.Price * 2" });
  const price = live.findField("Additional Fields_Price") as Field;
  price.input(10);
  // The formula must have finished before the evaluation is replaced. Otherwise an earlier run
  // could use up the single timeout meant for 1000.
  await live.isReadyToSave();
  // Only the next evaluation fails. The one after it is real and gives 2000.
  vi.spyOn(await loadScriptRunner(), "evaluate").mockImplementationOnce(() => {
    throw new ScriptTimeout();
  });
  price.input(1000);
  await live.isReadyToSave();
  const sent = () => live.toTree().ReadString("Additional Fields", "Total");
  expect(sent()).toBe("2000");
  // an endless formula is disabled until a field loses the focus
  price.input(1);
  await live.isReadyToSave();
  expect(sent()).toBe("");
  price.input(3);
  // Enables the formula again, which the price of 1 had disabled.
  asFormField(price).emit("blur");
  await live.isReadyToSave();
  expect(sent()).toBe("6");
});

it.each([true, false])("formulas are computed from the initial values; new request: %s", async (isBlank) => {
  const live = await formWith("Price", 8, { Total: "iAdValues.Price * 2", Fee: "100" }, isBlank);
  await live.isReadyToSave();
  const sent = live.toTree();
  // Nothing has been entered: 8 * 2 is 16, and the other formula is a constant.
  expect(["Total", "Fee"].map((name) => sent.ReadString("Additional Fields", name))).toEqual(["16", "100"]);
});

it("formulas get each other's results, dates as texts, and also those of a division by 0", async () => {
  const live = await formWith("Cost", 5, {
    Share: "iAdValues.Cost / 0",
    Approver: "iAdValues.Share > 1 ? 'Director' : 'Manager'",
    Due: "new Date(2024, 1, 29)",
    IsLate: "iAdValues.Due > '2024-02-15'",
  });
  await live.isReadyToSave();
  const shown = ["Share", "Approver", "Due", "IsLate"].map(
    (name) => live.findField(`Additional Fields_${name}`) as Field,
  );
  expect(shown.map(({ text }) => text)).toEqual(["", "Director", "2024-02-29", "true"]);
});

it('formulas aren\'t repeated endlessly if they throw "interrupted", or time out because of each other', async () => {
  // Without a replacement, the spy only counts the calls and the formulas really run.
  const evaluate = vi.spyOn(await loadScriptRunner(), "evaluate");
  const formulas: Record<string, string>[] = [
    { X: "throw new Error('interrupted')" },
    { X: "while (iAdValues.Y === 6); 1", Y: "iAdValues.A * 2" },
  ];
  for (const texts of formulas) {
    evaluate.mockClear();
    const live = await formWith("A", 0, texts);
    (live.findField("Additional Fields_A") as Field).input(3);
    await live.isReadyToSave();
    // A generous limit: the test is about the repetition ending, not about the exact number of
    // runs.
    expect(evaluate.mock.calls.length).toBeLessThan(20);
  }
});

it("additional fields give formulas numbers from number fields, and texts from all others", async () => {
  const form = new CConfig();
  form.fillFromIni(
    [
      "[Additional Fields]",
      "Text:STRING=",
      "Whole:DWORD=0",
      "Big:QWORD=0",
      "Real:FLOAT=0",
      "YesNo:BOOL=no",
      "Seen:STRING_EXP=JSON.stringify([iAdValues.Text, iAdValues.Whole, iAdValues.Big, iAdValues.Real, iAdValues.YesNo])",
    ].join("\r\n"),
  );
  const empty = defineFormModel({});
  const live = await openForm({ id: 1, title: "", model: empty }, new empty(), form, { isBlank: true, isNew: true });
  const at = (name: string) => asFormField(live.findField(`Additional Fields_${name}`)!);
  await live.isReadyToSave();
  // The QWORD arrives as a text, unlike the DWORD and the FLOAT. The BOOL gives formulas "false",
  // while the user sees "No".
  expect([at("Seen").value, at("YesNo").text]).toEqual(['["",0,"0",0,"false"]', "No"]);
  for (const [name, text] of Object.entries({ Text: "Paris\n", Whole: "-8", Big: "12", Real: "2.5", YesNo: "true" }))
    at(name).typeText(text);
  // The line break after "Paris" is gone, and the result is there without waiting.
  expect(at("Seen").value).toBe('["Paris",-8,"12",2.5,"true"]');
  // an unanswered question can stay empty
  at("YesNo").typeText("");
  expect(at("Seen").value).toBe('["Paris",-8,"12",2.5,""]');
});

it("a definition's value is the initial value, unless it is a list or a formula", () => {
  const tree = new CConfig();
  tree.WriteDouble("", "Zero", 0);
  tree.WriteDWord("", "Eight", 8);
  tree.WriteString("", "Text", "as usual");
  tree.WriteString("", "Digit", "0");
  tree.WriteVStr("", "List", ["a"]);
  tree.WriteString("", "Sum", "1 + 1", true);
  // The number 0 becomes the text "0", so it remains distinct from a field without an initial
  // value.
  expect(schemeFields(tree).map(({ start }) => start)).toEqual(["0", "8", "as usual", "0", "", ""]);
});
