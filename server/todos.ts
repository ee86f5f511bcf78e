/** The to-dos of all users: requests to decide on, and tasks of business modules. */
import { CConfig } from "../src/core/config.ts";
import { writeColumns } from "../src/core/record.ts";
import { todoColumns } from "../src/workflow/model/records.ts";
import type { Company, Person } from "./company.ts";
import { memoizeByOwner } from "./memoize-by-owner.ts";
import type { Push } from "./routes.ts";
import { makeTree, type ValueTree } from "./trees.ts";

export interface Todo {
  id: string;
  ownerId: number;
  /** 1 is a request; business modules have their own types. */
  type: number;
  /** Id of the person whom the to-do is about. */
  targetId: number;
  time: number;
  content: CConfig;
}

/** A `Push` that sends no event, for sample data. */
export const skipPush: Push = () => {};

function writeTodo({ id, ownerId, type, targetId, time, content }: Todo, tree: CConfig): CConfig {
  const values = { stId: id, stTime: String(time * 1000), nOwner: ownerId, nType: type, nTarget: targetId };
  return writeColumns(todoColumns, tree, { ...values, cfgContent: content }, true);
}

export class TodoStore {
  private todos: Todo[] = [];
  private readonly company: Company;

  constructor(company: Company) {
    this.company = company;
  }

  add(todo: Omit<Todo, "id" | "time" | "content"> & { time?: number; content: ValueTree | CConfig }, push: Push): Todo {
    const newTodo: Todo = { time: Date.now(), ...todo, content: makeTree(todo.content), id: this.company.createId() };
    this.todos.push(newTodo);
    push(newTodo.ownerId, "Todo.Add", writeTodo(newTodo, new CConfig()).toIni());
    return newTodo;
  }

  remove(isObsolete: (todo: Todo) => boolean, push: Push): void {
    const removedTodos = this.todos.filter(isObsolete);
    this.todos = this.todos.filter((todo) => !removedTodos.includes(todo));
    for (const { ownerId, id } of removedTodos) push(ownerId, "Todo.Remove", id);
  }

  /** Returns a user's to-dos, the newest first. */
  listTodosOf(user: Person): Todo[] {
    return this.todos
      .filter(({ ownerId }) => ownerId === user.id)
      .sort((a, b) => b.time - a.time || (a.id < b.id ? 1 : -1));
  }

  writeTodosOf(user: Person, tree: CConfig, offset = 0, limit = 0): CConfig {
    const ownTodos = this.listTodosOf(user);
    tree.WriteDWord("", "Total", ownTodos.length);
    ownTodos.slice(offset, offset + limit).forEach((todo, index) => {
      writeTodo(todo, tree.GainSubkey(`Content\\${String(index).padStart(4, "0")}`));
    });
    return tree;
  }
}

export const todoStoreOf = memoizeByOwner((company: Company) => new TodoStore(company));
