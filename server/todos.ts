/** The to-dos of all users: requests to decide on, and tasks of business modules. */
import { CConfig } from "../src/core/config.ts";
import { writeColumns } from "../src/core/record.ts";
import { todoColumns } from "../src/workflow/model/records.ts";
import type { Push } from "./area.ts";
import type { Company, Person } from "./company.ts";
import { memoizeByOwner } from "./memoize-by-owner.ts";
import { type ValueTree, values } from "./trees.ts";

export interface Todo {
  id: string;
  owner: number;
  /** 1 is a request; business modules have their own types. */
  type: number;
  /** Id of the person whom the to-do is about. */
  target: number;
  time: number;
  content: CConfig;
}

/** A `Push` that sends no event, for sample data. */
export const noPush: Push = () => {};

function write({ id, owner, type, target, time, content }: Todo, tree: CConfig): CConfig {
  const values = { stId: id, stTime: String(time * 1000), nOwner: owner, nType: type, nTarget: target };
  return writeColumns(todoColumns, tree, { ...values, cfgContent: content }, true);
}

export class Todos {
  private all: Todo[] = [];
  private readonly company: Company;

  constructor(company: Company) {
    this.company = company;
  }

  add(todo: Omit<Todo, "id" | "time" | "content"> & { time?: number; content: ValueTree | CConfig }, push: Push): Todo {
    const added: Todo = { time: Date.now(), ...todo, content: values(todo.content), id: this.company.nextId() };
    this.all.push(added);
    push(added.owner, "Todo.Add", write(added, new CConfig()).SaveIni());
    return added;
  }

  remove(isObsolete: (todo: Todo) => boolean, push: Push): void {
    const removed = this.all.filter(isObsolete);
    this.all = this.all.filter((todo) => !removed.includes(todo));
    for (const { owner, id } of removed) push(owner, "Todo.Remove", id);
  }

  /** Returns a user's to-dos, the newest first. */
  of(user: Person): Todo[] {
    return this.all.filter(({ owner }) => owner === user.id).sort((a, b) => b.time - a.time || (a.id < b.id ? 1 : -1));
  }

  write(user: Person, tree: CConfig, offset = 0, limit = 0): CConfig {
    const own = this.of(user);
    tree.WriteDWord("", "Total", own.length);
    own.slice(offset, offset + limit).forEach((todo, index) => {
      write(todo, tree.GainSubkey(`Content\\${String(index).padStart(4, "0")}`));
    });
    return tree;
  }
}

export const todosOf = memoizeByOwner((company: Company) => new Todos(company));
