/** The employee whom a request is about, with what is saved of them for those who only read. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { CalcDptPath } from "../../core/record-paths.ts";
import { jobPositions } from "../../model/job-positions.ts";
import type { CUser } from "../../model/records/company.ts";
import { autofill, empty } from "./autofill.ts";
import type { Ask, Field, FieldType, Form, Label, Options, Picker, PrecursorQuery } from "./field.ts";
import { alwaysSaved, readOnlyText, withSetup } from "./field-types.ts";

export type Person = CUser;

const groupName = (id: string): string => models().GetUserMgr().GetGroupNameById(id);

function positionOf({ cfgExt }: CUser): string {
  const id = cfgExt.ReadDWord("#user.hr.jobpos.", "Job Position");
  return jobPositions()?.GetTitleWidthNumById(id) ?? lpk("<Invalid>");
}

export function telephoneOf({ iBasic }: CUser): string {
  const { stMobile, stTel, stExt } = iBasic.iContact;
  return stMobile || stTel || stExt;
}

/** Each with its name on the page, and the one that it has in older requests. */
const employeeFacts = {
  branch: ["_UserBranch", "~UserBranchSaveRawValue", ({ stBranch }: CUser) => groupName(stBranch)],
  department: [
    "_UserDpt",
    "~UserDptSaveRawValue",
    ({ stBranch, stDepartment }: CUser) => {
      const [branch, department] = [groupName(stBranch), groupName(stDepartment)];
      return branch && department ? CalcDptPath(branch, department) : department;
    },
  ],
  manager: ["_Manager", "~ManagerSaveRawValue", ({ nId }: CUser) => models().GetUserMgr().GetMgrName(nId)],
  site: ["_Site", "~SiteSaveRawValue", ({ nSite }: CUser) => models().GetSiteGeoMgr().GetCityNameById(nSite)],
  position: ["_UserJobPosition", "~JobPositionSaveRawValue", positionOf],
  telephone: ["_Telephone", "~TelephoneSaveRawValue", telephoneOf],
} as const;
export type EmployeeFact = keyof typeof employeeFacts;

/** For forms that fill a fact in by rules of their own. */
export const employeeFactOf = (fact: EmployeeFact, person: Person): string => employeeFacts[fact][2](person);

/** To whom people of a department report. Who heads it reports to whom its head reports to. */
export function managerIn(department: string, isHead: boolean, user = 0): string {
  const users = models().GetUserMgr();
  return users.GetUserNameById(users.GetGroupMgrByUIDAndGroupId(user, department, isHead ? 2 : undefined));
}

const factOf = new WeakMap<object, EmployeeFact>();

/** `"!Branch": employeeFact("branch", "usr.Branch:")`, shown in a section that has "Employee"; else say `with`. */
export function employeeFact(fact: EmployeeFact, label: Label, o?: Options<string>): FieldType<Field<string>> {
  const [name, older] = employeeFacts[fact];
  const kind = readOnlyText(label, { with: "Employee", name, legacyNames: older, ...o });
  return alwaysSaved(withSetup(kind, (field) => factOf.set(field, fact)));
}

export interface EmployeeOptions {
  /** A request form that names nobody is about its reader. */
  isReader?: boolean;
  /** Pickers of that person's earlier requests: with another employee they begin anew. */
  requests?: readonly Picker<PrecursorQuery>[];
  /** What they ask for an employee; without it, those of `nTarget`. */
  query?(employee: number): Partial<PrecursorQuery>;
  /**
   * What else the person's record fills in, and how; another employee empties these fields first. `isStored` says that the
   * draft is about this employee already: whatever else it holds stays. `ask` is for what belongs to the person besides.
   */
  also?: readonly Field[];
  fill?(person: CUser, isStored: boolean, ask: Ask): unknown;
  /** A draft that holds all facts needs the record as well, such as for what it offers. */
  isNeeded?: boolean;
  /** When the record can't be loaded, the employee before comes back; else the facts stay empty. */
  revertOnFailure?: boolean;
}

/** A draft without a word about its employee was saved when the record could not be loaded. */
function lacksRecord(facts: readonly Field[]): boolean {
  const texts = facts.filter(({ present, value }) => present && typeof value === "string");
  return texts.length > 0 && texts.every(({ value }) => value === "");
}

/** Those that stand beside the employee. */
function factsBeside({ fields }: Form, employee: Field<number | null>): [EmployeeFact, Field<string>][] {
  const section = Object.values(fields).find((one) => Object.values(one).includes(employee as Field)) ?? {};
  return Object.values(section).flatMap((field): [EmployeeFact, Field<string>][] => {
    const fact = factOf.get(field);
    return fact ? [[fact, field as Field<string>]] : [];
  });
}

/**
 * Fills the facts when the user names another employee, and on a new form; what was stored stays as it is. The result is
 * for whoever needs the record: it waits for it, and asks again for one that could not be loaded.
 */
export function bindEmployee(form: Form, employee: Field<number | null>, block: EmployeeOptions): () => Promise<void> {
  const { requests = [], also = [], query = (nTarget: number) => ({ nTarget }) } = block;
  const shown = factsBeside(form, employee);
  const brought = [...shown.map(([, field]) => field), ...also];
  const isNobody = !employee.value;
  if (block.isReader && isNobody && form.level === 0) employee.value = form.models.GetAppMgr().GetLoginUserId();
  for (const picker of requests) Object.assign(picker.query, query(employee.value ?? 0));

  let isStored = !form.isNew && !isNobody;
  const { load, ensureLoaded } = autofill(form, employee, {
    load: (id) => form.models.GetUserMgr().GetUserById(id),
    errorKey: "err.basic.user.loadcfg",
    filledFields: brought,
    fill(person, ask) {
      for (const [fact, field] of shown) field.value = employeeFacts[fact][2](person);
      return block.fill?.(person, isStored, ask);
    },
    revertOnFailure: block.revertOnFailure,
    onChange() {
      isStored = false;
      for (const picker of requests) picker.reload(query(employee.value ?? 0));
    },
  });
  // what people may fill in themselves says nothing about the record, and stays
  const given = brought.filter(({ readOnly }) => readOnly);
  if (employee.value && !isStored) void load();
  else if (employee.value && lacksRecord(given)) {
    empty(given);
    void ensureLoaded();
  } else if (block.isNeeded) void ensureLoaded();
  return ensureLoaded;
}
