/** Fields of the advanced query for documents. */
import { dateTimeEditor, defineQueryFields, userChoiceEditor, type ValueEditor } from "#forms";
import type { CDocTreeMgr } from "./folders.ts";

export function makeDocumentQueryFields(folderMgr: CDocTreeMgr) {
  // A function, so the folders are read each time an editor is made and not when the fields are
  // defined.
  const folderChoiceEditor: ValueEditor = () => ({
    m_stValueEditorType: "combotree",
    m_gComboTreeNode: folderMgr.makeTreeNodes(),
    m_gComboTreeData: folderMgr.listChoices(),
    stSortProperty: "sorttext",
  });
  // The ids match the keys of `query` in practice.ts: 3 is the folder and 4 the author, hence
  // their editors.
  return defineQueryFields("gen_dmgr.msg.fields", [
    { id: 0, title: 0, operators: "equality" },
    { id: 5, title: 1 },
    { id: 4, title: 2, operators: "equality", editor: userChoiceEditor },
    { id: 3, title: 3, operators: "equality", editor: folderChoiceEditor },
    { id: 2, title: 4, operators: "comparison", editor: dateTimeEditor },
    { id: 7, title: 5 },
  ]);
}
