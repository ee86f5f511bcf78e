/** Salary adjustment of several employees. A desktop page creates the section and passes it as a config tree. */
import { fieldSet, formModel, readOnlyText, request } from "#forms";
import { CConfig } from "#records";

const section = "SalaryAdjustment";
const tableText = (name: string) => readOnlyText("", { legacyNames: `~${name}` });

const sections = {
  [section]: fieldSet("hr_pr.Salary Plan Adjustment WF", {
    Precursor: request("", {}),
    "!tblUser": tableText("tblUser"),
    "!tblMgr": tableText("tblMgr"),
    "!tblDpt": tableText("tblDpt"),
    "!tblJob": tableText("tblJob"),
  }),
};
/** Third-party code reads `sttblUser`, where the generated name is `stTblUser`. */
const extraGetters = { sttblUser: "stTblUser", sttblMgr: "stTblMgr", sttblDpt: "stTblDpt", sttblJob: "stTblJob" };

export class CWftSalarySchemeAdj extends formModel(sections, extraGetters) {
  private cfgGrad: CConfig | undefined;

  override ResetSalaryAdjustment = ({ cfgGrad }: { cfgGrad?: CConfig }): void => {
    // clear the values that were read from the previous section
    const form = new CConfig();
    form.GainSubkey(section);
    this.Import(form);
    this.cfgGrad = cfgGrad;
  };
  override ExportSalaryAdjustment = (form: CConfig): void => {
    if (this.cfgGrad) form.Replace(section, this.cfgGrad);
  };

  /** Always 0, because requests don't contain the number of salary payments. */
  GetPayTimes = () => 0;
}
