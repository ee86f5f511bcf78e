/** What waits for people: requests to decide on, and what business modules ask of them. */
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
  /** 1 is a request; business modules have types of their own. */
  type: number;
  /** Whom it is about. */
  target: number;
  time: number;
  content: CConfig;
}

/** For what happened before anybody looked. */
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

  remove(isMeant: (todo: Todo) => boolean, push: Push): void {
    const gone = this.all.filter(isMeant);
    this.all = this.all.filter((todo) => !gone.includes(todo));
    for (const { owner, id } of gone) push(owner, "Todo.Remove", id);
  }

  /** The newest first. */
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
