/** Handles the response to an onboarding: shows the new employee's number and first password, and adds them to the users. */
import { lpk, models, showSecret } from "#client";
import type { CConfig } from "#records";
import type { OnboardingForm } from "./onboarding.ts";

function showFirstPassword(response: CConfig): void {
  const password = response.ReadString("", "PW");
  // the password must not stay in memory after the box has closed
  response.RemoveValue("", "PW");
  const [numberLabel, passwordLabel] = [0, 1].map((line) => lpk("txt.hr_em.check_in.New Empolyee Info", null, line));
  showSecret("", `${numberLabel}${response.ReadString("", "Number")}\n${passwordLabel}`, password);
}

function addToUserList(response: CConfig, { fields }: OnboardingForm): void {
  const employeeId = response.ReadDWord("", "ID");
  const { Name, Site, Department, Branch } = fields.Recruitment;
  if (employeeId === 0 || ![Name, Site, Department, Branch].every(({ present }) => present)) return;
  const workplace = { nSite: Site.value ?? 0, stDepartment: Department.value, stBranch: Branch.value };
  models()
    .GetUserMgr()
    .addMissingUser({
      nId: employeeId,
      stNumber: response.ReadString("", "Number"),
      stName: Name.value,
      ...workplace,
    });
}

export function showPasswordAndAddUser(form: OnboardingForm): void {
  const response = models().GetWorkFlowMgr().GetSubmitReturnData();
  showFirstPassword(response);
  addToUserList(response, form);
}
