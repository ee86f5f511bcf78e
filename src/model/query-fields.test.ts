/*
 * Declares two small sets of query fields and checks what third-party query editors get from them:
 * lists, trees, operators and input fields. The titles come from a language pack that is set
 * before each test. `edited` plays the part of the query editor by calling a node's `fnBeforeEdit`
 * and collecting what it loads or assigns. The second test also needs installed models, because
 * the department and site editors read their choices from them.
 */
import { beforeEach, expect, it } from "vitest";
import { startInProcessServer } from "../../server/for-tests/in-process.ts";
import { setLanguagePack } from "../app/lpk.ts";
import { models, setModels } from "../app/models.ts";
import { CLangPack } from "../core/lang-pack.ts";
import { CModelMgr } from "./model-mgr.ts";
import { departmentChoiceEditor, numberEditor, type QueryEditor, siteChoiceEditor } from "./query-editors.ts";
import { defineQueryFields, offerQueryFields, type QueryFieldNode } from "./query-fields.ts";

const titled = (titles: Record<string, string[]>) =>
  new CLangPack(Object.fromEntries(Object.entries(titles).map(([key, Title]) => [key, { Title }])));

// The position of an operator's title is its code, so "Belong to" must stay at index 8. The fields
// below refer to "visit.fields" by index in the same way.
beforeEach(() =>
  setLanguagePack(
    titled({
      "chi.query.op": ["=", "!=", ">", ">=", "<", "<=", "Wildcard", "RegEx", "Belong to"],
      "chi.query.op.inc": ["Include", "Exclude"],
      "visit.fields": ["Number", "Department", "Site", "Hours", "Picture"],
      Scores: ["Scores"],
      Hosts: ["Hosts"],
    }),
  ),
);

/**
 * The folder "Scores" has no id, so it appears in the tree but gets no row of its own. Its title
 * still starts the path "Scores\Hours".
 */
const basic = defineQueryFields("visit.fields", [
  { id: 0, title: 0, operators: "equality" },
  { id: 6, title: 1, operators: "membership", editor: departmentChoiceEditor },
  { id: 7, title: 2, operators: "membership", editor: siteChoiceEditor },
  { title: "Scores", fields: [{ id: 9, title: 3, send: (typed) => [Number.parseInt(typed, 10) * 60] }] },
]);
/**
 * Ids inside a folder get the folder's id as prefix: "Hours" becomes "Ext~~Score~~Hours". The
 * inner folder's id already starts with "Ext~~" and stays as it is.
 */
const advanced = defineQueryFields("visit.fields", [
  { id: "Ext~~~~Picture", title: 4, operators: "presence" },
  {
    id: "Ext~~Score~~",
    title: "Scores",
    fields: [
      { id: "Hours", title: 3, operators: "comparison", editor: numberEditor() },
      { id: "Ext~~Score\\Host~~", title: "Hosts", fields: [{ id: "Number", title: 0 }] },
    ],
  },
]);

/** Simulates the query editor before a cell is edited. */
function edited({ fnBeforeEdit }: QueryFieldNode, Field: number | string, Oper = 0) {
  let operators: readonly unknown[] = [];
  const store = {
    loadData: (rows: readonly unknown[]) => {
      operators = rows;
    },
  };
  const editor = { m_cmbQueryOpEditor: { store } } as QueryEditor & Record<string, unknown>;
  const record = { get: (name: string) => ({ Field, Oper })[name] };
  // Column 4 loads the operators and column 5 copies the options of the input field onto the
  // editor. Column 3 must change nothing.
  for (const column of [3, 4, 5]) fnBeforeEdit.call(editor, { column, record });
  return { operators, editor };
}

it("query fields are offered as a list and as trees, with the titles and ids of their folders", () => {
  const manager: Record<string, () => unknown> = {};
  offerQueryFields(manager, basic, advanced);
  expect(manager.GetQueryField!()).toEqual([
    [0, "Number"],
    [6, "Department"],
    [7, "Site"],
    [9, "Scores\\Hours"],
  ]);
  const [number, , , scores] = manager.GetQueryFieldTreeData!() as QueryFieldNode[];
  // A leaf of the basic tree has no `bCanSelect`. It is set there for folders, and it is false for
  // "Scores" because that folder has no operators.
  expect(number).toEqual({ text: "Number", stId: 0, stSp: "Number", leaf: true, fnBeforeEdit: expect.any(Function) });
  expect(scores).toMatchObject({ leaf: false, bCanSelect: false, children: [{ stId: 9, stSp: "Scores\\Hours" }] });
  expect(manager.GetAdvQueryFieldCmbAndTreeData!()).toMatchObject({
    ggmixCmbData: [
      ["Ext~~~~Picture", "Picture"],
      ["Ext~~Score~~", "Scores"],
      ["Ext~~Score~~Hours", "Scores\\Hours"],
      ["Ext~~Score\\Host~~", "Scores\\Hosts"],
      ["Ext~~Score\\Host~~Number", "Scores\\Hosts\\Number"],
    ],
    giTreeData: [{ stSp: "", bCanSelect: true }, { children: [{ text: "Hours", bCanSelect: true }, {}] }],
  });
  expect((manager.GetSetOperByValueField!() as ReturnType<typeof basic.sendFunctions>)["9"]!("10")).toEqual([600]);
});

it("query fields provide the operators and the input field of each condition", async () => {
  startInProcessServer([]);
  setModels(new CModelMgr());
  await models().BatchRetriveList();
  // One node is enough for the checks below, since `fnBeforeEdit` looks the field up by the
  // record's "Field" and not by the node it is called on.
  const [node] = advanced.choiceTree();
  expect(edited(node!, "Ext~~~~Picture").operators).toEqual([
    ["Include", 0],
    ["Exclude", 1],
  ]);
  const hours = edited(node!, "Ext~~Score~~Hours");
  expect([hours.operators.length, hours.editor.m_stValueEditorType]).toEqual([6, "mixspinnerfield"]);
  // unknown field
  expect(edited(node!, 99).editor.m_stValueEditorType).toBe("text");

  const [field] = basic.tree();
  // The id is declared as the number 6 but arrives as text here. Both sides are compared as
  // strings, so the field is found.
  const department = edited(field!, "6");
  expect(department.operators).toEqual([
    ["=", 0],
    ["!=", 1],
    ["Belong to", 8],
  ]);
  const [company] = department.editor.m_gComboTreeNode as { children: object[] }[];
  expect([company, company!.children[0]]).toMatchObject([
    { stId: "1", leaf: false },
    { stId: "11", leaf: true },
  ]);
  // Sites are limited to leaves for "=" (code 0), while "Belong to" (code 8) also accepts nodes
  // that have children.
  expect([0, 8].map((operator) => edited(field!, 7, operator).editor.bSelectLeafOnly)).toEqual([true, false]);
});
