/** The employee whom a request is about, and the employee's data that is saved with the request. */
import { lpk } from "../../app/lpk.ts";
import { models } from "../../app/models.ts";
import { dword } from "../../core/columns.ts";
import { departmentPathInBranch } from "../../core/record-paths.ts";
import { jobPositionMgr } from "../../model/job-positions.ts";
import type { CUser } from "../../model/records/company.ts";
import { autofill, clearFields } from "./autofill.ts";
import type { AwaitResponse, Field, FieldOptions, FieldType, Form, Label, Picker, PrecursorQuery } from "./field.ts";
import { alwaysSaved, readOnlyText, withSetup } from "./field-types.ts";

export type Person = CUser; // the record of an employee

const groupNameOf = (id: string): string => models().GetUserMgr().GetGroupNameById(id);

function jobPositionTitleOf({ cfgExt }: CUser): string {
  const jobPositionId = dword.readAt(cfgExt, "#user.hr.jobpos.", "Job Position");
  return jobPositionMgr()?.nameOf(jobPositionId) ?? lpk("<Invalid>");
}

export function telephoneOf({ iBasic }: CUser): string {
  const { stMobile, stTel, stExt } = iBasic.iContact;
  return stMobile || stTel || stExt;
}

/** Each detail has its name in the page, its name in requests of earlier versions, and the function that reads it. */
const employeeDetails = {
  branch: ["_UserBranch", "~UserBranchSaveRawValue", ({ stBranch }: CUser) => groupNameOf(stBranch)],
  department: [
    "_UserDpt",
    "~UserDptSaveRawValue",
    ({ stBranch, stDepartment }: CUser) => {
      const [branch, department] = [groupNameOf(stBranch), groupNameOf(stDepartment)];
      return branch && department ? departmentPathInBranch(branch, department) : department;
    },
  ],
  manager: [
    "_Manager",
    "~ManagerSaveRawValue",
    (user: CUser) => models().GetUserMgr().getManagerNameOf(user.nId, user),
  ],
  site: ["_Site", "~SiteSaveRawValue", ({ nSite }: CUser) => models().getSiteAndPlaceMgr().getSiteOrPlaceName(nSite)],
  position: ["_UserJobPosition", "~JobPositionSaveRawValue", jobPositionTitleOf],
  telephone: ["_Telephone", "~TelephoneSaveRawValue", telephoneOf],
} as const;
export type EmployeeDetail = keyof typeof employeeDetails;

/** Returns a detail of an employee as text, for rules that fill in the field themselves. */
export const employeeDetailOf = (detail: EmployeeDetail, person: Person): string => employeeDetails[detail][2](person);

/**
 * Returns the name of the manager to whom a member of the department reports. `isHead` is true if that member becomes the head
 * of the department.
 */
export function managerNameOfDepartment(department: string, isHead: boolean, user = 0): string {
  const userMgr = models().GetUserMgr();
  return userMgr.GetUserNameById(userMgr.findManagerIdOfUser(user, department, isHead ? 2 : undefined));
}

const detailByField = new WeakMap<object, EmployeeDetail>();

/**
 * Declares a read-only text that `bindFieldsToEmployee` fills: `"!Branch": employeeDetailField("branch", "usr.Branch:")`.
 * It shows if the section has "Employee"; for another column use the option `with`.
 */
export function employeeDetailField(
  detail: EmployeeDetail,
  label: Label,
  options?: FieldOptions<string>,
): FieldType<Field<string>> {
  const [name, legacyNames] = employeeDetails[detail];
  const readOnlyTextFieldType = readOnlyText(label, { with: "Employee", name, legacyNames, ...options });
  return alwaysSaved(withSetup(readOnlyTextFieldType, (field) => detailByField.set(field, detail)));
}

export interface EmployeeOptions {
  /** Fills in the current user if a request form has no employee yet. */
  defaultsToUser?: boolean;
  /** Pickers of the employee's earlier requests. If the user picks another employee, they are cleared and get new choices. */
  requests?: readonly Picker<PrecursorQuery>[];
  /** The query for the pickers in `requests`. Default: `{ nTarget: employee }`. */
  query?(employee: number): Partial<PrecursorQuery>;
  /** Further fields that `fill` sets. They are cleared as soon as the user picks another employee. */
  filledFields?: readonly Field[];
  /**
   * Sets the `filledFields` from the employee's record. `isSaved` is true if the draft already had this employee: then keep
   * its other values. `ask` loads further data.
   */
  fill?(person: CUser, isSaved: boolean, ask: AwaitResponse): unknown;
  /** Loads the record also if a draft already has all details, for example because choices depend on it. */
  needsRecord?: boolean;
  /** If the record can't be loaded, restores the previous employee. By default the details stay empty. */
  revertOnFailure?: boolean;
}

/** True if a draft was saved without the employee's details, because the record could not be loaded. */
function areAllTextsEmpty(fields: readonly Field[]): boolean {
  const textFields = fields.filter(({ present, value }) => present && typeof value === "string");
  return textFields.length > 0 && textFields.every(({ value }) => value === "");
}

/** Returns the fields for the employee's details. They are in the same section as the field `employee`. */
function findEmployeeDetailFields({ fields }: Form, employee: Field<number | null>): [EmployeeDetail, Field<string>][] {
  const sectionWithEmployee = Object.values(fields).find((one) => Object.values(one).includes(employee as Field)) ?? {};
  return Object.values(sectionWithEmployee).flatMap((field): [EmployeeDetail, Field<string>][] => {
    const detail = detailByField.get(field);
    return detail ? [[detail, field as Field<string>]] : [];
  });
}

/**
 * Fills in the employee's details in a new form, and when the user picks another employee. Saved details aren't changed.
 * Returns a function that waits for the employee's record, and loads it again if that failed.
 */
export function bindFieldsToEmployee(
  form: Form,
  employeeField: Field<number | null>,
  options: EmployeeOptions,
): () => Promise<void> {
  const { requests = [], filledFields = [], query = (nTarget: number) => ({ nTarget }) } = options;
  const employeeDetailsAndFields = findEmployeeDetailFields(form, employeeField);
  const fieldsToFill = [...employeeDetailsAndFields.map(([, field]) => field), ...filledFields];
  const hadEmployee = Boolean(employeeField.value);
  if (options.defaultsToUser && !hadEmployee && form.level === 0) {
    employeeField.value = form.models.getLoggedInUserMgr().GetLoginUserId();
  }
  for (const picker of requests) Object.assign(picker.query, query(employeeField.value ?? 0));

  let isEmployeeSaved = !form.isNew && hadEmployee;
  const { load, ensureLoaded } = autofill(form, employeeField, {
    load: (id) => form.models.GetUserMgr().loadUser(id),
    errorKey: "err.basic.user.loadcfg",
    filledFields: fieldsToFill,
    fill(person, ask) {
      for (const [detail, field] of employeeDetailsAndFields) field.value = employeeDetailOf(detail, person);
      return options.fill?.(person, isEmployeeSaved, ask);
    },
    revertOnFailure: options.revertOnFailure,
    onChange() {
      isEmployeeSaved = false;
      for (const picker of requests) picker.reload(query(employeeField.value ?? 0));
    },
  });
  // the user may have filled in editable fields, so only read-only fields show whether the record was loaded
  const readOnlyFields = fieldsToFill.filter(({ readOnly }) => readOnly);
  if (employeeField.value && !isEmployeeSaved) void load();
  else if (employeeField.value && areAllTextsEmpty(readOnlyFields)) {
    clearFields(readOnlyFields);
    void ensureLoaded();
  } else if (options.needsRecord) void ensureLoaded();
  return ensureLoaded;
}
