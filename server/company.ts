/** The practice company: its people, departments, sites and permissions. All data is in memory. */

import { CConfig } from "../src/core/config.ts";
import { GetNowDate } from "../src/core/date-time.ts";
import { localize } from "./localize.ts";
import { makeAccount, makePerson } from "./people.ts";
import { type ApiCall, permissionBitsOf, Refusal } from "./routes.ts";

export interface Person {
  id: number;
  name: string;
  alias: string;
  searchPhrase: string;
  employeeNumber: string;
  departmentId: string;
  siteId: number;
  status: number;
  userTypeId: number;
  /** Day of the latest hiring, "2021-03-01". */
  hireDay: string;
  mobile: string;
  portraitFileId: string;
  /** Sections that business modules store for a person. */
  sections: CConfig;
  /** Settings that clients save for a person, in subkeys such as "CUST". */
  clientSettings: CConfig;
  account?: Account;
}

export interface Account {
  login: string;
  passwordDigest: string;
  isSuperUser: boolean;
  mainListKeys: string[];
  /** Further permissions to read, such as "#instmsg.audit." for the conversations of other people. */
  readRights: string[];
  rights: Record<string, number>;
  standardSettings: { stLocale?: string; nPageSize: number; nSuggestions: number; bIgnoreUncaught: boolean };
  customSettings: CConfig;
}

export interface Department {
  id: string;
  name: string;
  parentId: string;
  managerId: number;
  costCenterId: number;
  sections?: CConfig;
}

export interface NamedRecord {
  id: number;
  name: string;
  parentId?: number;
  /** Id of the person who has the role. */
  holderId?: number;
  /** Sections that business modules store for a site. */
  sections?: CConfig;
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
  titleByLocale: Record<string, string> & { en: string };
  people: Map<number, Person>;
  departments: Department[];
  sites: NamedRecord[];
  places: NamedRecord[];
  costCenters: NamedRecord[];
  roles: NamedRecord[];
  userTypes: NamedRecord[];
  files: Map<string, StoredFile>;
  /** Functions that add a list to the response that the client loads at its start. The key is the list's name. */
  listWriters: Record<string, (call: ApiCall, tree: CConfig) => void>;
  /** Prefixes of a person's sections that their managers can't read without a permission, such as those about pay. */
  privateSectionPrefixes: string[];
  createId(): string;
  /** Throws if there is no person with this id. */
  findPerson(id: number): Person;
  /** Adds a person, with an account if `login` is given. */
  addPerson(personData: Partial<Person> & { login?: string; password?: string }): Person;
  /** Creates the person's account, or replaces it. */
  createAccount(person: Person, login: string, password?: string): void;
  /** Returns the whole company if there is no department with this id. */
  findDepartment(id: string): Department;
  /** Returns the id of the branch that a department belongs to. */
  branchIdOf(departmentId: string): string;
  managerIdOf(person: Person): number;
  /** True if `user` is a direct or indirect manager of `person`. */
  isManagerOf(user: Person, person: Person): boolean;
}

const sampleDepartments: Department[] = [
  { id: "1", name: localize("恒远精密|Hengyuan Precision"), parentId: "", managerId: 4, costCenterId: 1 },
  { id: "11", name: localize("销售部|Sales"), parentId: "1", managerId: 2, costCenterId: 2 },
  { id: "12", name: localize("研发部|Research & Development"), parentId: "1", managerId: 12, costCenterId: 3 },
  { id: "13", name: localize("人事部|Human Resources"), parentId: "1", managerId: 3, costCenterId: 1 },
  { id: "14", name: localize("生产部|Production"), parentId: "1", managerId: 14, costCenterId: 4 },
  { id: "141", name: localize("装配车间|Assembly"), parentId: "14", managerId: 15, costCenterId: 4 },
];

/** Gives accounts permissions and rows of the client's main list. */
export function grantPermissions(
  company: Company,
  login: string | readonly string[],
  { mainListKeys = [], readRights = [], rights = {} }: Partial<Pick<Account, "mainListKeys" | "readRights" | "rights">>,
): void {
  for (const user of company.people.values()) {
    if (!user.account || ![login].flat().includes(user.account.login)) continue;
    const { account } = user;
    account.mainListKeys.push(...mainListKeys.filter((key) => !account.mainListKeys.includes(key)));
    account.readRights.push(...readRights.filter((key) => !account.readRights.includes(key)));
    // only the longest matching key counts, so it must include the permissions of the shorter ones
    for (const [key, bits] of Object.entries(rights)) account.rights[key] = bits | permissionBitsOf({ user }, key);
  }
}

export function makeCompany(schemeTag: string): Company {
  const people = new Map(Array.from({ length: 121 }, (_, index) => [index + 1, makePerson(index + 1, schemeTag)]));
  const departments = sampleDepartments.map((department) => ({ ...department }));
  let lastId = 727415193600000000n;
  const findDepartment = (id: string): Department => departments.find((one) => one.id === id) ?? departments[0]!;
  return {
    titleByLocale: { chs: "恒远精密", en: "Hengyuan Precision" },
    people,
    departments,
    sites: [
      { id: 1, name: localize("上海|Shanghai") },
      { id: 2, name: localize("苏州|Suzhou") },
      { id: 3, name: localize("深圳|Shenzhen") },
    ],
    places: [
      { id: 101, name: localize("中国|China") },
      { id: 102, name: localize("北京|Beijing"), parentId: 101 },
      { id: 103, name: localize("杭州|Hangzhou"), parentId: 101 },
      { id: 104, name: localize("广州|Guangzhou"), parentId: 101 },
    ],
    costCenters: [
      { id: 1, name: localize("管理费用|Administration") },
      { id: 2, name: localize("销售费用|Sales") },
      { id: 3, name: localize("研发费用|Research & Development") },
      { id: 4, name: localize("制造费用|Production") },
    ],
    roles: [
      { id: 1, name: localize("部门经理|Department Manager") },
      { id: 2, name: localize("人事专员|HR Specialist"), holderId: 3 },
      { id: 3, name: localize("总经理|General Manager"), holderId: 4 },
    ],
    userTypes: [
      { id: 1, name: localize("全职|Full-time") },
      { id: 2, name: localize("合同工|Contractor") },
    ],
    files: new Map(),
    listWriters: {},
    privateSectionPrefixes: [],
    createId() {
      lastId += 1n;
      return String(lastId);
    },
    findPerson(id) {
      const person = people.get(id);
      if (!person) throw new Refusal("err.basic.user.not_exist", String(id), 404);
      return person;
    },
    addPerson({ login, password, ...given }) {
      const id = Math.max(...people.keys()) + 1;
      const { name = "", employeeNumber = String(10000 + id) } = given;
      const newPerson: Person = {
        id,
        name,
        alias: name,
        employeeNumber,
        searchPhrase: `${name} ${employeeNumber}`.toLowerCase(),
        departmentId: "1",
        siteId: 1,
        status: 0,
        userTypeId: 1,
        hireDay: GetNowDate(),
        mobile: "",
        portraitFileId: "",
        sections: new CConfig(),
        clientSettings: new CConfig(),
        ...given,
      };
      if (login) this.createAccount(newPerson, login, password);
      people.set(id, newPerson);
      return newPerson;
    },
    createAccount(person, login, password) {
      person.account = makeAccount({ login: login.toLowerCase() }, schemeTag, password);
    },
    findDepartment,
    branchIdOf(departmentId) {
      let branch = findDepartment(departmentId);
      while (branch.parentId !== "" && branch.parentId !== "1") branch = findDepartment(branch.parentId);
      return branch.parentId === "" ? branch.id : branch.parentId;
    },
    managerIdOf({ id, departmentId }) {
      let department: Department | undefined = findDepartment(departmentId);
      while (department && department.managerId === id)
        department = departments.find((one) => one.id === department?.parentId);
      return department?.managerId ?? 0;
    },
    isManagerOf(user, person) {
      const checkedPeople = new Set([person]);
      for (
        let manager = people.get(this.managerIdOf(person));
        manager && !checkedPeople.has(manager);
        manager = people.get(this.managerIdOf(manager))
      ) {
        if (manager === user) return true;
        checkedPeople.add(manager);
      }
      return false;
    },
  };
}
