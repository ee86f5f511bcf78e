/** The server proposes new salaries for many people. A page on a computer makes the section, and hands it over as a tree. */
import { fieldSet, formModel, readOnlyText, request } from "#forms";
import { CConfig } from "#records";

const section = "SalaryAdjustment";
const table = (name: string) => readOnlyText("", { legacyNames: `~${name}` });

const sections = {
  [section]: fieldSet("hr_pr.Salary Plan Adjustment WF", {
    Precursor: request("", {}),
    "!tblUser": table("tblUser"),
    "!tblMgr": table("tblMgr"),
    "!tblDpt": table("tblDpt"),
    "!tblJob": table("tblJob"),
  }),
};
/** No capital says where the names of these records begin. */
const otherNames = { sttblUser: "stTblUser", sttblMgr: "stTblMgr", sttblDpt: "stTblDpt", sttblJob: "stTblJob" };

export class CWftSalarySchemeAdj extends formModel(sections, otherNames) {
  private cfgGrad: CConfig | undefined;

  override ResetSalaryAdjustment = ({ cfgGrad }: { cfgGrad?: CConfig }): void => {
    // the tables that were read belong to the old section
    const form = new CConfig();
    form.GainSubkey(section);
    this.Import(form);
    this.cfgGrad = cfgGrad;
  };
  override ExportSalaryAdjustment = (form: CConfig): void => {
    if (this.cfgGrad) form.Replace(section, this.cfgGrad);
  };

  /** Nobody says how often a year people are paid. */
  GetPayTimes = () => 0;
}
