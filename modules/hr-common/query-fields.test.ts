/*
 * Builds the job position query fields from the language packs and a new model manager, then
 * checks the flat rows, the order of the tree and the operators offered for the job grade. The
 * rows and the tree come from the same definitions, so a new field changes both expectations.
 */
import { expect, it } from "vitest";
import queryPack from "../../lpk/en/main/query.json";
import { setLanguagePack } from "../../src/app/lpk.ts";
import { CLangPack } from "../../src/core/lang-pack.ts";
import pack from "./lpk/en/query.json";
import { CHRCMNModelMgr } from "./model-mgr.ts";
import { makeJobPositionQueryFields } from "./query-fields.ts";

it("the search fields of job positions compare grades in reverse: a smaller number is higher", () => {
  setLanguagePack(new CLangPack({ ...queryPack, ...pack }));
  const { GetQuerFieldComboData, GetQuerFieldTreeData } = makeJobPositionQueryFields(new CHRCMNModelMgr());
  const rows = GetQuerFieldComboData();
  // The 24 rows are the 19 top-level fields of the tree plus the five fields nested under 2560.
  expect(rows).toHaveLength(24);
  expect(rows).toContainEqual([2563, "Pay Grade\\Minimum salary"]);
  expect(rows.at(-1)).toEqual(["0x1300", "Deprecation Time"]);
  const tree = GetQuerFieldTreeData();
  expect(tree.map(({ stId }) => stId).join()).toBe(
    "256,512,768,1024,1280,1536,3840,2304,2816,3072,3328,1792,2048,3584,2560,4096,4352,4608,4864",
  );
  expect(tree.at(-5)).toMatchObject({ text: "Pay Grade", bCanSelect: true, leaf: false });
  let operators: readonly unknown[] = [];
  const store = {
    loadData: (given: readonly unknown[]) => {
      operators = given;
    },
  };
  // The record answers 3840 for whatever is asked, so the handler of the first node loads the
  // operators of the grade field.
  const record = { get: () => 3840 };
  tree[0]!.fnBeforeEdit.call({ m_cmbQueryOpEditor: { store } }, { column: 4, record });
  expect(operators).toContainEqual(["Higher than", 4]);
});
