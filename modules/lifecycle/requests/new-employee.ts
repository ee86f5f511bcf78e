/** After a check-in was submitted: shows the new employee's number and first password, and adds them to the user list. */
import { lpk, models, showSecret } from "#client";
import type { CheckInForm } from "./check-in.ts";

export function showFirstPassword({ fields }: CheckInForm): void {
  const response = models().GetWorkFlowMgr().GetSubmitReturnData();
  const stNumber = response.ReadString("", "Number");
  const password = response.ReadString("", "PW");
  // the password must not stay in memory after the box has closed
  response.RemoveValue("", "PW");
  const [number, secret] = [0, 1].map((line) => lpk("txt.hr_em.check_in.New Empolyee Info", null, line));
  showSecret("", `${number}${stNumber}\n${secret}`, password);

  const nId = response.ReadDWord("", "ID");
  const { Name, Site, Department, Branch } = fields.Recruitment;
  if (nId === 0 || ![Name, Site, Department, Branch].every(({ present }) => present)) return;
  const assignment = { nSite: Site.value ?? 0, stDepartment: Department.value, stBranch: Branch.value };
  models()
    .GetUserMgr()
    .AddPartUserEntity({ nId, stNumber, stName: Name.value, ...assignment });
}
