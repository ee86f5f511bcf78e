import { hooks } from "../../app/hook-registry.ts";
import type { CConfig } from "../../core/config.ts";
import { dword, type Fields, readColumns } from "../../core/record.ts";
import { type Operation, type Result, Service } from "../../model/service.ts";
import { todoColumns, todoPage } from "./records.ts";

export type CTodo = Fields<typeof todoColumns>;

/** A row of the list; others know its columns by their places. */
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

/** What waits for the user: pages of the list, what the server pushes, and how many there are. */
export class CTodoMgr extends Service {
  path = "/KVB/LCore/Todo";
  private readonly todosById = new Map<string, CTodo>();
  private page: TodoRecord[] = [];
  private count = 0;
  /** Requests by their number: an answer counts only when it knows more than what was heard last. */
  private lastRequest = 0;
  private lastCounted = 0;

  GetTodoById(id: string): CTodo | undefined {
    return this.todosById.get(String(id));
  }

  /** The text is asked for when the item is known: the type's own text looks it up. */
  private row(todo: CTodo): TodoRecord {
    this.todosById.set(todo.stId, todo);
    const { stId, stTime: stTimestamp, nOwner, nType: stType } = todo;
    const stCausedBy = hooks.GetCauseByWithTodoTaskTypeCallback(stType, stId);
    return { stKey: stId, stId, stTimestamp, nOwner, stType, stCausedBy };
  }

  GetTodoTaskObj(tree: CConfig): TodoRecord {
    return this.row(readColumns(todoColumns, tree));
  }

  /** From the lists that the client starts with: how many wait. */
  refill(list: CConfig): void {
    this.count = todoPage.nTotal.read(list, "");
  }

  /** A guess until the server has counted: it may have known of this when it was asked last, or not. */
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

  /** Each page also says how many there are. */
  private askForPage<V>(take: (todos: CTodo[]) => V): Operation<[Page], V> {
    this.lastRequest += 1;
    const own = this.lastRequest;
    return this.request("POST RetriveList", { nOffset: dword("Offset"), nLimit: dword("Limit") }, (answer) => {
      const { nTotal, gTodos } = readColumns(todoPage, answer);
      if (own > this.lastCounted) {
        this.count = nTotal;
        this.lastCounted = own;
      }
      return take(gTodos);
    }) as Operation<[Page], V>;
  }

  RetriveList: Operation<[Page], TodoRecord[]> = (...asked) =>
    this.askForPage((todos) => {
      this.page = todos.map((todo) => this.row(todo));
      return this.page;
    })(...asked);

  RetriveCount = (): Promise<Result> => this.askForPage(() => {})({ nOffset: 0, nLimit: 1, bShowLoadMask: false });

  GetTodoInfo(): unknown[][] {
    return this.page.map(Object.values);
  }
}
