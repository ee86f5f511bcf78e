import { moduleHooks } from "../../app/hook-registry.ts";
import { addAliases } from "../../core/aliases.ts";
import type { CConfig } from "../../core/config.ts";
import { dword, readColumns, type ValuesOf } from "../../core/record.ts";
import { type Operation, type Result, Service } from "../../model/service.ts";
import { todoColumns, todoPageColumns } from "./records.ts";

export type Todo = ValuesOf<typeof todoColumns>;

/** A row of the list. Third-party code reads its columns by position, so their order must stay. */
export interface TodoListRow {
  stKey: string;
  stId: string;
  stTimestamp: string;
  nOwner: number;
  stType: number;
  stCausedBy: string;
}

interface TodoPageQuery {
  nOffset?: number;
  nLimit?: number;
  bShowLoadMask?: boolean;
}

/** The user's to-dos: pages of the list, pushed changes, and the total count. */
export class CTodoMgr extends Service {
  apiPath = "/KVB/LCore/Todo";
  private readonly todosById = new Map<string, Todo>();
  private lastLoadedRows: TodoListRow[] = [];
  private todoCount = 0;
  /** Requests are numbered: a response changes the count only if its request was sent after the last known change. */
  private lastLoadNumber = 0;
  private lastLoadNumberWithOutdatedCount = 0; // responses up to this number don't change the number of to-dos

  GetTodoById(id: string): Todo | undefined {
    return this.todosById.get(String(id));
  }

  /** Makes the row of a to-do. First adds it to `todosById`, where the callback that makes the text looks it up. */
  private storeTodoAndMakeRow(todo: Todo): TodoListRow {
    this.todosById.set(todo.stId, todo);
    const { stId, stTime: stTimestamp, nOwner, nType: stType } = todo;
    const causeText = moduleHooks.todoTextOf(stType, stId);
    return { stKey: stId, stId, stTimestamp, nOwner, stType, stCausedBy: causeText };
  }

  storeTodoFromServer(tree: CConfig): TodoListRow {
    return this.storeTodoAndMakeRow(readColumns(todoColumns, tree));
  }

  /** Takes the count from the start-up response. */
  readStartUpResponse(list: CConfig): void {
    this.todoCount = todoPageColumns.nTotal.read(list, "");
  }

  /** Changes the count before the server confirms it. Counts in responses to earlier requests are ignored. */
  private setTodoCount(count: number): void {
    this.todoCount = Math.max(0, count);
    this.lastLoadNumberWithOutdatedCount = this.lastLoadNumber;
  }
  incrementTodoCount(): void {
    this.setTodoCount(this.todoCount + 1);
  }
  decrementTodoCount(): void {
    this.setTodoCount(this.todoCount - 1);
  }
  GetTodoTaskCount(): number {
    return this.todoCount;
  }

  /** Each page of the list also has the total count. */
  private makePageLoader<V>(take: (todos: Todo[]) => V): Operation<[TodoPageQuery], V> {
    this.lastLoadNumber += 1;
    const numberOfThisLoad = this.lastLoadNumber;
    return this.defineRequest("POST RetriveList", { nOffset: dword("Offset"), nLimit: dword("Limit") }, (response) => {
      const { nTotal, gTodos } = readColumns(todoPageColumns, response);
      if (numberOfThisLoad > this.lastLoadNumberWithOutdatedCount) {
        this.todoCount = nTotal;
        this.lastLoadNumberWithOutdatedCount = numberOfThisLoad;
      }
      return take(gTodos);
    }) as Operation<[TodoPageQuery], V>;
  }

  RetriveList: Operation<[TodoPageQuery], TodoListRow[]> = (...args) =>
    this.makePageLoader((todos) => {
      this.lastLoadedRows = todos.map((todo) => this.storeTodoAndMakeRow(todo));
      return this.lastLoadedRows;
    })(...args);

  loadTodoCount = (): Promise<Result> => this.makePageLoader(() => {})({ nOffset: 0, nLimit: 1, bShowLoadMask: false });

  /** Returns the to-dos of the latest response as rows. */
  GetTodoInfo(): unknown[][] {
    return this.lastLoadedRows.map(Object.values);
  }
}

addAliases(CTodoMgr, {
  GetTodoTaskObj: "storeTodoFromServer",
  AddTaskCount: "incrementTodoCount",
  ReduceTaskCount: "decrementTodoCount",
});
