/** A small company: who works where, who may see what. Everything is kept in memory. */

import { CConfig } from "../src/core/config.ts";
import { BITS_READ, BITS_WRITE } from "../src/core/permissions.ts";
import { BlobSha1 } from "../src/core/sha1.ts";
import { bitsOf, type Call } from "./area.ts";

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
  mobile: string;
  portrait: string;
  /** The sections that business modules keep of this person. */
  ext: CConfig;
  account?: Account;
}

export interface Account {
  login: string;
  digest: string;
  super: boolean;
  windows: string[];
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
}

export interface Named {
  id: number;
  name: string;
  parent?: number;
  /** Who has the role. */
  holder?: number;
}

export interface StoredFile {
  id: string;
  name: string;
  type: string;
  content: Buffer;
  /** Who may not read the record that a file belongs to gets none of its files. */
  mayRead(user: Person): boolean;
}

export interface Company {
  title: Record<string, string>;
  people: Map<number, Person>;
  groups: Group[];
  sites: Named[];
  places: Named[];
  costCenters: Named[];
  roles: Named[];
  userTypes: Named[];
  files: Map<string, StoredFile>;
  /** What the areas add to the lists that a client starts with, by name. */
  lists: Record<string, (call: Call, tree: CConfig) => void>;
  nextId(): string;
  group(id: string): Group;
  /** The branch above a department. */
  branchOf(department: string): string;
  managerOf(person: Person): number;
}

export const practicePassword = "practice";

const surnames = [
  "Lin 林",
  "Chen 陈",
  "Wang 王",
  "Zhao 赵",
  "Liu 刘",
  "Zhou 周",
  "Xu 徐",
  "Sun 孙",
  "Guo 郭",
  "He 何",
  "Gao 高",
];
const givenNames = [
  "Yue 悦",
  "Hao 浩",
  "Jing 静",
  "Wei 伟",
  "Min 敏",
  "Lei 磊",
  "Fang 芳",
  "Jun 军",
  "Na 娜",
  "Tao 涛",
  "Xin 欣",
];

const groups: Group[] = [
  { id: "1", name: "恒远精密", parent: "", manager: 4, costCenter: 1 },
  { id: "11", name: "销售部", parent: "1", manager: 2, costCenter: 2 },
  { id: "12", name: "研发部", parent: "1", manager: 12, costCenter: 3 },
  { id: "13", name: "人事部", parent: "1", manager: 3, costCenter: 1 },
  { id: "14", name: "生产部", parent: "1", manager: 14, costCenter: 4 },
  { id: "141", name: "装配车间", parent: "14", manager: 15, costCenter: 4 },
];

const base = ["#todo.", "#req_apv."];
const hrRights = { "#user.hr.": BITS_READ | BITS_WRITE, "#hr.": BITS_READ | BITS_WRITE };
const accounts: Record<number, Pick<Account, "login" | "windows" | "rights" | "super">> = {
  1: { login: "employee", windows: base, rights: { "#hr.am.attend.basic.": 1 }, super: false },
  2: { login: "manager", windows: base, rights: { "#hr.am.attend.basic.": BITS_READ }, super: false },
  3: { login: "hr", windows: base, rights: hrRights, super: false },
  4: { login: "admin", windows: base, rights: { "#": BITS_READ | BITS_WRITE }, super: false },
};

function nameOf(index: number): Pick<Person, "name" | "alias" | "phrase"> {
  const [family, familySign] = surnames[index % surnames.length]!.split(" ") as [string, string];
  const [given, givenSign] = givenNames[Math.floor(index / surnames.length) % givenNames.length]!.split(" ") as [
    string,
    string,
  ];
  const alias = `${given} ${family}`;
  return {
    name: familySign + givenSign,
    alias,
    phrase: `${family}${given} ${alias} ${familySign}${givenSign}`.toLowerCase(),
  };
}

function accountOf(id: number, schemeTag: string): Account | undefined {
  const known = accounts[id];
  if (!known) return undefined;
  return {
    ...known,
    windows: [...known.windows],
    rights: { ...known.rights },
    digest: BlobSha1(`${known.login}:${schemeTag}:${practicePassword}`),
    std: { nPageSize: 20, nSuggestions: 30, bIgnoreUncaught: false },
    custom: new CConfig(),
  };
}

const fixedDepartments: Record<number, string> = { 1: "11", 2: "11", 3: "13", 4: "1", 12: "12", 14: "14", 15: "141" };

function person(id: number, schemeTag: string): Person {
  const departments = ["11", "12", "13", "14", "141"];
  return {
    id,
    ...nameOf(id - 1),
    number: String(10000 + id),
    department: fixedDepartments[id] ?? departments[id % departments.length]!,
    site: 1 + (id % 3),
    status: id % 17 === 0 ? 2 : 0,
    type: 1 + (id % 2),
    mobile: `1380000${String(id).padStart(4, "0")}`,
    portrait: "",
    ext: new CConfig(),
    account: accountOf(id, schemeTag),
  };
}

/** Gives accounts rows of the main list, and rights besides those that they have. */
export function allow(
  company: Company,
  login: string | readonly string[],
  { windows = [], rights = {} }: Partial<Pick<Account, "windows" | "rights">>,
): void {
  for (const user of company.people.values()) {
    if (!user.account || ![login].flat().includes(user.account.login)) continue;
    const { account } = user;
    account.windows.push(...windows.filter((window) => !account.windows.includes(window)));
    // a longer key holds over a shorter one, and must not take away what that one gives
    for (const [key, bits] of Object.entries(rights)) account.rights[key] = bits | bitsOf({ user }, key);
  }
}

export function makeCompany(schemeTag: string): Company {
  const people = new Map(Array.from({ length: 121 }, (_, index) => [index + 1, person(index + 1, schemeTag)]));
  const own = groups.map((group) => ({ ...group }));
  let lastId = 727415193600000000n;
  const group = (id: string): Group => own.find((one) => one.id === id) ?? own[0]!;
  return {
    title: { chs: "恒远精密", en: "Hengyuan Precision" },
    people,
    groups: own,
    sites: [
      { id: 1, name: "上海" },
      { id: 2, name: "苏州" },
      { id: 3, name: "深圳" },
    ],
    places: [
      { id: 101, name: "中国" },
      { id: 102, name: "北京", parent: 101 },
      { id: 103, name: "杭州", parent: 101 },
      { id: 104, name: "广州", parent: 101 },
    ],
    costCenters: [
      { id: 1, name: "管理费用" },
      { id: 2, name: "销售费用" },
      { id: 3, name: "研发费用" },
      { id: 4, name: "制造费用" },
    ],
    roles: [
      { id: 1, name: "部门经理" },
      { id: 2, name: "人事专员", holder: 3 },
      { id: 3, name: "总经理", holder: 4 },
    ],
    userTypes: [
      { id: 1, name: "全职" },
      { id: 2, name: "合同工" },
    ],
    files: new Map(),
    lists: {},
    nextId() {
      lastId += 1n;
      return String(lastId);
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
  };
}
