/** People and accounts of the practice company. */
import { CConfig } from "../src/core/config.ts";
import { BITS_READ, BITS_WRITE } from "../src/core/permissions.ts";
import { sha1AsBinaryString } from "../src/core/sha1.ts";
import type { Account, Person } from "./company.ts";
import { isEnglish } from "./localize.ts";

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

const mainListKeysOfAllAccounts = ["#todo.", "#instmsg.", "#req_apv."];
const hrRights = { "#user.hr.": BITS_READ | BITS_WRITE, "#hr.": BITS_READ | BITS_WRITE };
type AccountData = Pick<Account, "login"> & Partial<Pick<Account, "readRights" | "rights">>;
/**
 * A person whose id has no entry here gets no account and so can't log in.
 */
const accountDataByPersonId: Record<number, AccountData> = {
  1: { login: "employee", rights: { "#hr.am.attend.basic.": 1 } },
  2: { login: "manager", rights: { "#hr.am.attend.basic.": BITS_READ } },
  3: { login: "hr", rights: hrRights },
  4: { login: "admin", readRights: ["#instmsg.audit."], rights: { "#": BITS_READ | BITS_WRITE } },
};

/**
 * The surname changes with each step of `index`, and `earlierUsesOfSurname` shifts the given name,
 * which keeps the full names of 121 people (11 × 11) apart. In English, index 0 is "Yue Lin" and
 * index 11 is "Hao Lin", because (1 + 11) % 11 = 1. In Chinese, index 1 is "陈悦" and index 11 is
 * "林浩". Index 121 would repeat the name of index 0.
 */
function makeNames(index: number): Pick<Person, "name" | "alias" | "searchPhrase"> {
  const earlierUsesOfSurname = Math.floor(index / surnames.length);
  // in Chinese, the first eleven people share a given name: tests expect these names
  const givenName = givenNames[(isEnglish ? earlierUsesOfSurname + index : earlierUsesOfSurname) % givenNames.length]!;
  // The cast relies on entries of exactly two parts, the Latin spelling and the sign, with one
  // space between them.
  const [family, familySign] = surnames[index % surnames.length]!.split(" ") as [string, string];
  const [given, givenSign] = givenName.split(" ") as [string, string];
  const englishName = `${given} ${family}`;
  const name = isEnglish ? englishName : familySign + givenSign;
  return {
    name,
    alias: isEnglish ? "" : englishName,
    searchPhrase: `${family}${given} ${englishName} ${name}`.toLowerCase(),
  };
}

export function makeAccount(
  { login, readRights = [], rights = {} }: AccountData,
  schemeTag: string,
  password = practicePassword,
): Account {
  // The lists and rights are copied, so that a change to one account leaves the constants above
  // and the other accounts alone. A client has to join login, scheme tag and password in the same
  // order and with the same colons, or its proof won't match this digest.
  return {
    login,
    mainListKeys: [...mainListKeysOfAllAccounts],
    readRights: [...readRights],
    rights: { ...rights },
    isSuperUser: false,
    passwordDigest: sha1AsBinaryString(`${login}:${schemeTag}:${password}`),
    standardSettings: { nPageSize: 20, nSuggestions: 30, bIgnoreUncaught: false },
    customSettings: new CConfig(),
  };
}

/**
 * Exceptions from the rotation in `makePerson`: person 12 would get "13" there, because 12 % 5 =
 * 2, but belongs to "12".
 */
const departmentIdByPerson: Record<number, string> = {
  1: "11",
  2: "11",
  3: "13",
  4: "1",
  12: "12",
  14: "14",
  15: "141",
};

/** Creates one of the company's first 121 people. */
export function makePerson(id: number, schemeTag: string): Person {
  // People without an exception rotate through these: person 5 gets "11" (5 % 5 = 0), person 6
  // gets "12".
  const departmentIds = ["11", "12", "13", "14", "141"];
  return {
    id,
    ...makeNames(id - 1),
    employeeNumber: String(10000 + id),
    departmentId: departmentIdByPerson[id] ?? departmentIds[id % departmentIds.length]!,
    siteId: 1 + (id % 3),
    status: id % 17 === 0 ? 2 : 0,
    userTypeId: 1 + (id % 2),
    hireDay: "2021-03-01",
    mobile: `1380000${String(id).padStart(4, "0")}`,
    portraitFileId: "",
    sections: new CConfig(),
    clientSettings: new CConfig(),
    account: accountDataByPersonId[id] && makeAccount(accountDataByPersonId[id], schemeTag),
  };
}
