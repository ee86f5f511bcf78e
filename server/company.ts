/** The practice company: its people, departments, sites and permissions. All data is in memory. */

import { CConfig } from "../src/core/config.ts";
import { GetNowDate } from "../src/core/date-time.ts";
import { type Call, permissionBitsOf, Refusal } from "./area.ts";
import { makeAccount, makePerson } from "./people.ts";
import { localize } from "./say.ts";

export interface Person {
  id: number;
  name: string;
  alias: string;
  phrase: string;
  number: string;
  department: string;
  site: number;
  status: number;
  type: number;
  /** Day of the latest hiring, "2021-03-01". */
  hired: string;
  mobile: string;
  portrait: string;
  /** Sections that business modules store for a person. */
  ext: CConfig;
  /** Settings that clients save for a person, in subkeys such as "CUST". */
  fendOpt: CConfig;
  account?: Account;
}

export interface Account {
  login: string;
  digest: string;
  super: boolean;
  windows: string[];
  /** Further permissions to read, such as "#instmsg.audit." for the conversations of other people. */
  readable: string[];
  rights: Record<string, number>;
  std: { stLocale?: string; nPageSize: number; nSuggestions: number; bIgnoreUncaught: boolean };
  custom: CConfig;
}

export interface Group {
  id: string;
  name: string;
  parent: string;
  manager: number;
  costCenter: number;
  ext?: CConfig;
}

export interface Named {
  id: number;
  name: string;
  parent?: number;
  /** Id of the person who has the role. */
  holder?: number;
  /** Sections that business modules store for a site. */
  ext?: CConfig;
}

export interface StoredFile {
  id: string;
  name: string;
  type: string;
  content: Buffer;
  /** True if the user may read the record that the file belongs to. */
  mayRead(user: Person): boolean;
}

export interface Company {
  title: Record<string, string> & { en: string };
  people: Map<number, Person>;
  groups: Group[];
  sites: Named[];
  places: Named[];
  costCenters: Named[];
  roles: Named[];
  userTypes: Named[];
  files: Map<string, StoredFile>;
  /** Functions that add a list to the response that the client loads at its start. The key is the list's name. */
  lists: Record<string, (call: Call, tree: CConfig) => void>;
  /** Prefixes of a person's sections that their managers can't read without a permission, such as those about pay. */
  privateSections: string[];
  nextId(): string;
  /** Throws if there is no person with this id. */
  person(id: number): Person;
  /** Adds a person, with an account if `login` is given. */
  addPerson(given: Partial<Person> & { login?: string; password?: string }): Person;
  /** Creates the person's account, or replaces it. */
  openAccount(person: Person, login: string, password?: string): void;
  group(id: string): Group;
  /** Returns the id of the branch that a department belongs to. */
  branchOf(department: string): string;
  managerOf(person: Person): number;
  /** True if `user` is a direct or indirect manager of `person`. */
  isManagerOf(user: Person, person: Person): boolean;
}

const groups: Group[] = [
  { id: "1", name: localize("恒远精密|Hengyuan Precision"), parent: "", manager: 4, costCenter: 1 },
  { id: "11", name: localize("销售部|Sales"), parent: "1", manager: 2, costCenter: 2 },
  { id: "12", name: localize("研发部|Research & Development"), parent: "1", manager: 12, costCenter: 3 },
  { id: "13", name: localize("人事部|Human Resources"), parent: "1", manager: 3, costCenter: 1 },
  { id: "14", name: localize("生产部|Production"), parent: "1", manager: 14, costCenter: 4 },
  { id: "141", name: localize("装配车间|Assembly"), parent: "14", manager: 15, costCenter: 4 },
];

/** Gives accounts permissions and rows of the client's main list. */
export function allow(
  company: Company,
  login: string | readonly string[],
  { windows = [], readable = [], rights = {} }: Partial<Pick<Account, "windows" | "readable" | "rights">>,
): void {
  for (const user of company.people.values()) {
    if (!user.account || ![login].flat().includes(user.account.login)) continue;
    const { account } = user;
    account.windows.push(...windows.filter((window) => !account.windows.includes(window)));
    account.readable.push(...readable.filter((key) => !account.readable.includes(key)));
    // only the longest matching key counts, so it must include the permissions of the shorter ones
    for (const [key, bits] of Object.entries(rights)) account.rights[key] = bits | permissionBitsOf({ user }, key);
  }
}

export function makeCompany(schemeTag: string): Company {
  const people = new Map(Array.from({ length: 121 }, (_, index) => [index + 1, makePerson(index + 1, schemeTag)]));
  const own = groups.map((group) => ({ ...group }));
  let lastId = 727415193600000000n;
  const group = (id: string): Group => own.find((one) => one.id === id) ?? own[0]!;
  return {
    title: { chs: "恒远精密", en: "Hengyuan Precision" },
    people,
    groups: own,
    sites: [
      { id: 1, name: localize("上海|Shanghai") },
      { id: 2, name: localize("苏州|Suzhou") },
      { id: 3, name: localize("深圳|Shenzhen") },
    ],
    places: [
      { id: 101, name: localize("中国|China") },
      { id: 102, name: localize("北京|Beijing"), parent: 101 },
      { id: 103, name: localize("杭州|Hangzhou"), parent: 101 },
      { id: 104, name: localize("广州|Guangzhou"), parent: 101 },
    ],
    costCenters: [
      { id: 1, name: localize("管理费用|Administration") },
      { id: 2, name: localize("销售费用|Sales") },
      { id: 3, name: localize("研发费用|Research & Development") },
      { id: 4, name: localize("制造费用|Production") },
    ],
    roles: [
      { id: 1, name: localize("部门经理|Department Manager") },
      { id: 2, name: localize("人事专员|HR Specialist"), holder: 3 },
      { id: 3, name: localize("总经理|General Manager"), holder: 4 },
    ],
    userTypes: [
      { id: 1, name: localize("全职|Full-time") },
      { id: 2, name: localize("合同工|Contractor") },
    ],
    files: new Map(),
    lists: {},
    privateSections: [],
    nextId() {
      lastId += 1n;
      return String(lastId);
    },
    person(id) {
      const person = people.get(id);
      if (!person) throw new Refusal("err.basic.user.not_exist", String(id), 404);
      return person;
    },
    addPerson({ login, password, ...given }) {
      const id = Math.max(...people.keys()) + 1;
      const { name = "", number = String(10000 + id) } = given;
      const added: Person = {
        id,
        name,
        alias: name,
        number,
        phrase: `${name} ${number}`.toLowerCase(),
        department: "1",
        site: 1,
        status: 0,
        type: 1,
        hired: GetNowDate(),
        mobile: "",
        portrait: "",
        ext: new CConfig(),
        fendOpt: new CConfig(),
        ...given,
      };
      if (login) this.openAccount(added, login, password);
      people.set(id, added);
      return added;
    },
    openAccount(person, login, password) {
      person.account = makeAccount({ login: login.toLowerCase() }, schemeTag, password);
    },
    group,
    branchOf(department) {
      let at = group(department);
      while (at.parent !== "" && at.parent !== "1") at = group(at.parent);
      return at.parent === "" ? at.id : at.parent;
    },
    managerOf({ id, department }) {
      let at: Group | undefined = group(department);
      while (at && at.manager === id) at = own.find((one) => one.id === at?.parent);
      return at?.manager ?? 0;
    },
    isManagerOf(user, person) {
      const seen = new Set([person]);
      for (let at = people.get(this.managerOf(person)); at && !seen.has(at); at = people.get(this.managerOf(at))) {
        if (at === user) return true;
        seen.add(at);
      }
      return false;
    },
  };
}
