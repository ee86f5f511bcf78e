/** Finds the approver of a step from a code such as "M,1" (direct manager) or "D,12" (manager of department 12). */
import type { Company } from "./company.ts";

/** Names of the codes. If a code has no comma here, the client adds the argument: "R,2" is "Role - HR Specialist". */
export const approverCodeNames: [code: string, en: string, chs: string][] = [
  ["A,", "Applicant", "申请人"],
  ["T,", "Target user", "相关员工"],
  ["M,1", "Direct manager", "直接主管"],
  ["M,2", "Manager's manager", "二级主管"],
  ["M,3", "Third-level manager", "三级主管"],
  ["M", "Manager of level", "主管层级"],
  ["TM,1", "Target user's direct manager", "相关员工的直接主管"],
  ["TM,2", "Target user's second-level manager", "相关员工的二级主管"],
  ["TM,3", "Target user's third-level manager", "相关员工的三级主管"],
  ["TM", "Target user's manager of level", "相关员工的主管层级"],
  ["O", "Department head of level", "部门负责人层级"],
  ["TO", "Target user's department head of level", "相关员工的部门负责人层级"],
  ["B,", "Branch manager", "分支机构负责人"],
  ["TB,", "Target user's branch manager", "相关员工的分支机构负责人"],
  ["D", "Department manager", "部门负责人"],
  ["C", "Cost centre's manager", "成本中心负责人"],
  ["R", "Role", "角色"],
  ["GR", "Role in the whole company", "全公司角色"],
  ["TR", "Target user's role", "相关员工的角色"],
  ["P", "Role in the branch", "分支机构角色"],
  ["TP", "Role in the target user's branch", "相关员工分支机构的角色"],
  ["U", "User", "指定员工"],
];

/** Returns the id of a user's manager, `levels` levels up. Returns 0 if there is none. */
function findManagerIdAbove(company: Company, userId: number, levels: number): number {
  let personId = userId;
  for (let level = 0; level < levels; level += 1) {
    const person = company.people.get(personId);
    const managerId = person ? company.managerIdOf(person) : 0;
    if (managerId === personId) return 0;
    personId = managerId;
  }
  return personId;
}

/** Returns the id of a department's manager. With `levels` 1 it is the user's own department, with 2 the one above it. */
function findDepartmentHeadId(company: Company, userId: number, levels: number): number {
  let departmentId = company.people.get(userId)?.departmentId ?? "";
  for (let level = 1; level < levels; level += 1) departmentId = company.findDepartment(departmentId).parentId;
  return departmentId === "" ? 0 : company.findDepartment(departmentId).managerId;
}

/** Returns the id of the person who must approve a step with this code, or 0 if there is none. */
export function findApproverId(company: Company, code: string, applicantId: number, targetId: number): number {
  const [type = "", argument = ""] = code.split(",");
  const isApproverRelativeToTargetUser = type.startsWith("T"); // otherwise relative to the applicant
  const userId = isApproverRelativeToTargetUser ? targetId : applicantId;
  const branchId = company.branchIdOf(company.people.get(userId)?.departmentId ?? "");
  switch (isApproverRelativeToTargetUser ? type.slice(1) : type) {
    case "A":
    case "":
      return userId;
    case "M":
      return findManagerIdAbove(company, userId, Number(argument));
    case "O":
      return findDepartmentHeadId(company, userId, Number(argument));
    case "B":
      return company.findDepartment(branchId).managerId;
    case "D":
      return company.departments.find(({ id }) => id === argument)?.managerId ?? 0;
    case "C":
      return company.departments.find(({ costCenterId }) => costCenterId === Number(argument))?.managerId ?? 0;
    case "R":
    case "GR":
    case "P":
      return company.roles.find(({ id }) => id === Number(argument))?.holderId ?? 0;
    case "U":
      return company.people.has(Number(argument)) ? Number(argument) : 0;
    default:
      return 0;
  }
}
