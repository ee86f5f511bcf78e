/**
 * What an advanced query can ask for. One table of fields gives what an editor of queries wants: the fields as rows and
 * as a tree, the operators that each allows, and how its value is entered.
 */
import { lpk } from "../app/lpk.ts";
import { plainText, type QueryEditor, type ValueEditor } from "./query-editors.ts";

type OperatorRow = readonly [title: string, code: number];

const codes = {
  equality: [0, 1],
  comparison: [0, 1, 2, 3, 4, 5],
  text: [0, 1, 2, 3, 4, 5, 6, 7],
  membership: [0, 1, 8],
};
const presence = { include: [0], presence: [0, 1] };
type Operators = keyof typeof codes | keyof typeof presence | (() => readonly OperatorRow[]);

function operatorRows(operators: Operators): readonly OperatorRow[] {
  if (typeof operators === "function") return operators();
  const titled = (key: string) => (code: number) => [lpk(key, null, code), code] as const;
  if (operators in presence) return presence[operators as keyof typeof presence].map(titled("chi.query.op.inc"));
  return codes[operators as keyof typeof codes].map(titled("chi.query.op"));
}

export interface QueryField {
  /**
   * A number, or the place of the value in the record, "Ext~~Score~~Hours"; in the folder "Ext~~Score~~" "Hours" is
   * enough. A folder without an id stands only in the tree.
   */
  id?: number | string;
  /** Its place in the list of titles, or a key of its own. */
  title: number | string | readonly [key: string, index: number];
  /** "equality": = !=, "comparison": also > >= < <=, "text": also patterns, "membership": = != and all below a place. */
  operators?: Operators;
  editor?: ValueEditor;
  /** What is typed, as it is sent; some fields are sent with an operator of their own. */
  send?(typed: string): readonly [value: unknown, operator?: number];
  /** Makes it a folder. It can be chosen when it has operators too. */
  fields?: readonly QueryField[];
}

interface EditEvent {
  column: number;
  record: { get(name: string): unknown };
}

export interface QueryNode {
  text: string;
  stId: number | string;
  stSp: string;
  leaf: boolean;
  bCanSelect?: boolean;
  children?: QueryNode[];
  fnBeforeEdit(this: QueryEditor, event: EditEvent): void;
}

const [operatorColumn, valueColumn] = [4, 5];

interface Placed {
  id: number | string;
  text: string;
  /** With the titles of the folders around it. */
  path: string;
  field: QueryField;
  within: Placed[];
}

function titleOf({ title }: QueryField, titles: string): string {
  if (typeof title === "string") return lpk(title);
  const [key, index] = typeof title === "number" ? [titles, title] : title;
  return lpk(key, null, index);
}

function place(fields: readonly QueryField[], titles: string, folder?: Placed): Placed[] {
  return fields.map((field) => {
    const { id = "" } = field;
    const isShort = typeof id === "string" && !id.startsWith("Ext~~") && String(folder?.id).endsWith("~~");
    const text = titleOf(field, titles);
    const path = folder ? `${folder.path}\\${text}` : text;
    const placed: Placed = { id: isShort ? `${folder!.id}${id}` : id, text, path, field, within: [] };
    placed.within = place(field.fields ?? [], titles, placed);
    return placed;
  });
}

/** Folders before what is in them. */
const flatten = (list: readonly Placed[]): Placed[] => list.flatMap((one) => [one, ...flatten(one.within)]);

/** `titles` is the key of the language pack that lists them. */
export function queryFields(titles: string, table: readonly QueryField[]) {
  const top = () => place(table, titles);
  const all = () => flatten(top());
  const rows = () => all().flatMap(({ id, path }): [number | string, string][] => (id === "" ? [] : [[id, path]]));

  function fnBeforeEdit(this: QueryEditor, { column, record }: EditEvent): void {
    const wanted = String(record.get("Field"));
    const { operators = "text", editor = plainText } = all().find(({ id }) => String(id) === wanted)?.field ?? {};
    if (column === operatorColumn) this.m_cmbQueryOpEditor.store.loadData(operatorRows(operators));
    if (column === valueColumn) Object.assign(this, editor(Number(record.get("Oper"))));
  }

  const nodeOf =
    (isChoice: boolean) =>
    ({ id, text, path, field, within }: Placed): QueryNode => ({
      text,
      stId: id,
      stSp: isChoice ? "" : path,
      leaf: !field.fields,
      ...((isChoice || field.fields) && { bCanSelect: !field.fields || field.operators !== undefined }),
      ...(field.fields && { children: within.map(nodeOf(isChoice)) }),
      fnBeforeEdit,
    });
  const choiceTree = () => top().map(nodeOf(true));

  return {
    /** Each field with its title, the folder's before those in it. */
    rows,
    /** Fields are found by their titles. */
    tree: () => top().map(nodeOf(false)),
    /** Every node says whether it can be chosen. */
    choiceTree,
    rowsAndTree: () => ({ ggmixCmbData: rows(), giTreeData: choiceTree() }),
    /** By the ids of the fields whose values aren't sent as they are typed. */
    sending: () => Object.fromEntries(all().flatMap(({ id, field: { send } }) => (send ? [[id, send]] : []))),
  };
}
export type QueryFields = ReturnType<typeof queryFields>;

/** Gives a manager the names by which editors of queries ask for its fields. */
export function offerQueryFields(manager: object, basic: QueryFields, advanced?: QueryFields): void {
  Object.assign(manager, {
    GetQueryField: basic.rows,
    GetQueryFieldTreeData: basic.tree,
    GetSetOperByValueField: basic.sending,
    ...(advanced && { GetAdvQueryFieldCmbAndTreeData: advanced.rowsAndTree }),
  });
}
