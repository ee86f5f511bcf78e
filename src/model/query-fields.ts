/**
 * Fields of advanced queries. A module declares them once; third-party query editors get them as a list and as a tree,
 * with the operators and the input field of each.
 */
import { lpk } from "../app/lpk.ts";
import { type QueryEditor, textEditor, type ValueEditor } from "./query-editors.ts";

type OperatorRow = readonly [title: string, code: number];

const operatorCodesBySet = {
  equality: [0, 1],
  comparison: [0, 1, 2, 3, 4, 5],
  text: [0, 1, 2, 3, 4, 5, 6, 7],
  membership: [0, 1, 8],
};
const inclusionOperatorCodesBySet = { include: [0], presence: [0, 1] }; // 0 is "Include", 1 is "Exclude"
type OperatorSetOrFunction =
  keyof typeof operatorCodesBySet | keyof typeof inclusionOperatorCodesBySet | (() => readonly OperatorRow[]);

function makeOperatorRows(operators: OperatorSetOrFunction): readonly OperatorRow[] {
  if (typeof operators === "function") return operators();
  const titlesKey = operators in inclusionOperatorCodesBySet ? "chi.query.op.inc" : "chi.query.op";
  return { ...operatorCodesBySet, ...inclusionOperatorCodesBySet }[operators].map((code) => [
    lpk(titlesKey, null, code),
    code,
  ]);
}

export interface QueryField {
  /**
   * A number, or the value's path in the record: "Ext~~Score~~Hours". Inside the folder "Ext~~Score~~", "Hours" is
   * enough. A folder without an id is only shown in the tree.
   */
  id?: number | string;
  /** Index in the list of titles, or a key of the language pack. */
  title: number | string | readonly [key: string, index: number];
  /** "equality": = !=; "comparison": also > >= < <=; "text": also patterns; "membership": = != and "Belong to". */
  operators?: OperatorSetOrFunction;
  editor?: ValueEditor;
  /** Converts the typed value for the request. May also return another operator. */
  send?(typed: string): readonly [value: unknown, operator?: number];
  /** Fields in this folder. The folder itself can be selected if it has operators. */
  fields?: readonly QueryField[];
}

interface CellEditEvent {
  column: number;
  record: { get(name: string): unknown };
}

export interface QueryFieldNode {
  text: string;
  stId: number | string;
  stSp: string;
  leaf: boolean;
  bCanSelect?: boolean;
  children?: QueryFieldNode[];
  fnBeforeEdit(this: QueryEditor, event: CellEditEvent): void;
}

const [operatorColumn, valueColumn] = [4, 5];

interface FieldNode {
  id: number | string;
  text: string;
  /** Titles of the folders and the field, joined by "\". */
  path: string;
  field: QueryField;
  children: FieldNode[];
}

function titleOf({ title }: QueryField, titlesKey: string): string {
  if (typeof title === "string") return lpk(title);
  const [key, index] = typeof title === "number" ? [titlesKey, title] : title;
  return lpk(key, null, index);
}

function makeFieldNodes(fields: readonly QueryField[], titlesKey: string, folder?: FieldNode): FieldNode[] {
  return fields.map((field) => {
    const { id = "" } = field;
    const isIdWithoutPrefix = typeof id === "string" && !id.startsWith("Ext~~") && String(folder?.id).endsWith("~~");
    const text = titleOf(field, titlesKey);
    const path = folder ? `${folder.path}\\${text}` : text;
    const node: FieldNode = { id: isIdWithoutPrefix ? `${folder!.id}${id}` : id, text, path, field, children: [] };
    node.children = makeFieldNodes(field.fields ?? [], titlesKey, node);
    return node;
  });
}

const flattenNodes = (nodes: readonly FieldNode[]): FieldNode[] =>
  nodes.flatMap((node) => [node, ...flattenNodes(node.children)]);

/** @param titlesKey key of the language pack whose entry lists the fields' titles */
export function defineQueryFields(titlesKey: string, table: readonly QueryField[]) {
  const makeFieldTree = () => makeFieldNodes(table, titlesKey);
  const listFieldNodes = () => flattenNodes(makeFieldTree());
  const makeIdAndPathRows = () =>
    listFieldNodes().flatMap(({ id, path }): [number | string, string][] => (id === "" ? [] : [[id, path]]));

  function fnBeforeEdit(this: QueryEditor, { column, record }: CellEditEvent): void {
    const fieldId = String(record.get("Field"));
    const node = listFieldNodes().find(({ id }) => String(id) === fieldId);
    const { operators = "text", editor = textEditor } = node?.field ?? {};
    if (column === operatorColumn) this.m_cmbQueryOpEditor.store.loadData(makeOperatorRows(operators));
    if (column === valueColumn) Object.assign(this, editor(Number(record.get("Oper"))));
  }

  const toQueryNode = ({ id, text, path, field, children }: FieldNode, isChoice: boolean): QueryFieldNode => ({
    text,
    stId: id,
    stSp: isChoice ? "" : path,
    leaf: !field.fields,
    ...((isChoice || field.fields) && { bCanSelect: !field.fields || field.operators !== undefined }),
    ...(field.fields && { children: children.map((child) => toQueryNode(child, isChoice)) }),
    fnBeforeEdit,
  });
  const makeChoiceTree = () => makeFieldTree().map((node) => toQueryNode(node, true));

  return {
    rows: makeIdAndPathRows,
    /** Tree in which each node has its path as search phrase. */
    tree: () => makeFieldTree().map((node) => toQueryNode(node, false)),
    /** Tree without search phrases, in which each node has `bCanSelect`. */
    choiceTree: makeChoiceTree,
    rowsAndTree: () => ({ ggmixCmbData: makeIdAndPathRows(), giTreeData: makeChoiceTree() }),
    /** The `send` functions by field id. */
    sendFunctions: () =>
      Object.fromEntries(listFieldNodes().flatMap(({ id, field: { send } }) => (send ? [[id, send]] : []))),
  };
}
export type QueryFields = ReturnType<typeof defineQueryFields>;

/** Gives the manager the methods that third-party query editors call. */
export function offerQueryFields(manager: object, basic: QueryFields, advanced?: QueryFields): void {
  Object.assign(manager, {
    GetQueryField: basic.rows,
    GetQueryFieldTreeData: basic.tree,
    GetSetOperByValueField: basic.sendFunctions,
    ...(advanced && { GetAdvQueryFieldCmbAndTreeData: advanced.rowsAndTree }),
  });
}
