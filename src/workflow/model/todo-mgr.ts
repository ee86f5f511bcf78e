import { hooks } from "../../app/hook-registry.ts";
import type { CConfig } from "../../core/config.ts";
import { dword, type Fields, readColumns } from "../../core/record.ts";
import { type Operation, type Result, Service } from "../../model/service.ts";
import { todoColumns, todoPage } from "./records.ts";

export type CTodo = Fields<typeof todoColumns>;

/** A row of the list. Third-party code reads its columns by position, so their order must stay. */
export interface TodoRecord {
  stKey: string;
  stId: string;
  stTimestamp: string;
  nOwner: number;
  stType: number;
  stCausedBy: string;
}

interface Page {
  nOffset?: number;
  nLimit?: number;
  bShowLoadMask?: boolean;
}

/** The user's to-dos: pages of the list, pushed changes, and the total count. */
export class CTodoMgr extends Service {
  path = "/KVB/LCore/Todo";
  private readonly todosById = new Map<string, CTodo>();
  private page: TodoRecord[] = [];
  private count = 0;
  /** Requests are numbered: a response changes the count only if its request was sent after the last known change. */
  private lastRequest = 0;
  private lastCounted = 0;

  GetTodoById(id: string): CTodo | undefined {
    return this.todosById.get(String(id));
  }

  /** Makes the row of a to-do. First adds it to `todosById`, where the callback that makes the text looks it up. */
  private row(todo: CTodo): TodoRecord {
    this.todosById.set(todo.stId, todo);
    const { stId, stTime: stTimestamp, nOwner, nType: stType } = todo;
    const stCausedBy = hooks.GetCauseByWithTodoTaskTypeCallback(stType, stId);
    return { stKey: stId, stId, stTimestamp, nOwner, stType, stCausedBy };
  }

  GetTodoTaskObj(tree: CConfig): TodoRecord {
    return this.row(readColumns(todoColumns, tree));
  }

  /** Takes the count from the start-up response. */
  refill(list: CConfig): void {
    this.count = todoPage.nTotal.read(list, "");
  }

  /** Changes the count before the server confirms it. Counts in responses to earlier requests are ignored. */
  private changeCount(count: number): void {
    this.count = Math.max(0, count);
    this.lastCounted = this.lastRequest;
  }
  AddTaskCount(): void {
    this.changeCount(this.count + 1);
  }
  ReduceTaskCount(): void {
    this.changeCount(this.count - 1);
  }
  GetTodoTaskCount(): number {
    return this.count;
  }

  /** Each page of the list also has the total count. */
  private loadPage<V>(take: (todos: CTodo[]) => V): Operation<[Page], V> {
    this.lastRequest += 1;
    const requestNumber = this.lastRequest;
    return this.request("POST RetriveList", { nOffset: dword("Offset"), nLimit: dword("Limit") }, (response) => {
      const { nTotal, gTodos } = readColumns(todoPage, response);
      if (requestNumber > this.lastCounted) {
        this.count = nTotal;
        this.lastCounted = requestNumber;
      }
      return take(gTodos);
    }) as Operation<[Page], V>;
  }

  RetriveList: Operation<[Page], TodoRecord[]> = (...args) =>
    this.loadPage((todos) => {
      this.page = todos.map((todo) => this.row(todo));
      return this.page;
    })(...args);

  RetriveCount = (): Promise<Result> => this.loadPage(() => {})({ nOffset: 0, nLimit: 1, bShowLoadMask: false });

  GetTodoInfo(): unknown[][] {
    return this.page.map(Object.values);
  }
}
