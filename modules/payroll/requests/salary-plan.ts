/** Salary adjustment of several employees. A desktop page creates the section and passes it as a config tree. */
import { defineFormModel, fieldSet, readOnlyText, requestPicker } from "#forms";
import { CConfig } from "#records";

const salaryPlanSectionName = "SalaryAdjustment";
const makeReadOnlyTextField = (name: string) => readOnlyText("", { legacyNames: `~${name}` });

const salaryPlanSections = {
  [salaryPlanSectionName]: fieldSet("hr_pr.Salary Plan Adjustment WF", {
    Precursor: requestPicker("", {}),
    "!tblUser": makeReadOnlyTextField("tblUser"),
    "!tblMgr": makeReadOnlyTextField("tblMgr"),
    "!tblDpt": makeReadOnlyTextField("tblDpt"),
    "!tblJob": makeReadOnlyTextField("tblJob"),
  }),
};
/** Third-party code reads `sttblUser`, where the generated name is `stTblUser`. */
const getterAliases = { sttblUser: "stTblUser", sttblMgr: "stTblMgr", sttblDpt: "stTblDpt", sttblJob: "stTblJob" };

export class CWftSalarySchemeAdj extends defineFormModel(salaryPlanSections, getterAliases) {
  private cfgGrad: CConfig | undefined;

  /** Replaces the section, so that the values that were read from the previous one are cleared. */
  override ResetSalaryAdjustment = ({ cfgGrad }: { cfgGrad?: CConfig }): void => {
    const emptyForm = new CConfig();
    emptyForm.GainSubkey(salaryPlanSectionName);
    this.Import(emptyForm);
    this.cfgGrad = cfgGrad;
  };
  override ExportSalaryAdjustment = (form: CConfig): void => {
    if (this.cfgGrad) form.Replace(salaryPlanSectionName, this.cfgGrad);
  };

  /** Returns 0, because requests don't contain the number of salary payments. */
  GetPayTimes = () => 0;
}
