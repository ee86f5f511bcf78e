/** HR corrects an employee's balance of a vacation type: manually, after a leave or a trip, or as a compensation. */
import { codecs, defineRequestType } from "#forms";
import { attendanceModel } from "../../managers.ts";
import { requestTypeIds } from "../../request-types.ts";
import { addApplicantRules } from "../applicant.ts";
import { listActiveVacationTypeChoices, toTypeChoice } from "../offered-types.ts";
import { AdjustedBalance, type AdjustmentForm } from "./balance.ts";
import { addLeaveRules, addTravelRules, computeAdjustmentMinutes } from "./causes.ts";
import { CWftChangeVacation } from "./model.ts";

/** When the employee changes, loads their balance and vacation types. Keeps the chosen type if the new employee also has it. */
function addVacationInfoRules(form: AdjustmentForm, balance: AdjustedBalance, onTypeChange: () => void): void {
  const vacationFields = form.fields["Vacation Info"];
  const { Employee: employee, "Vacation Type": type, Precursor: precursor } = vacationFields;
  const hasLeaveSection = form.fields["Leave Info"].Precursor.present;
  let previousTypeId: number | null = null;

  form.on([employee], () => {
    if (!hasLeaveSection) previousTypeId = type.value ?? previousTypeId;
    type.value = null;
    type.choices = [];
    // the change also clears the precursor, which had made the type read-only
    type.readOnly = hasLeaveSection;
    balance.setEmployee(null);
    balance.resetAdjustment();
  });
  addApplicantRules(form, vacationFields, {
    /** Shows the employee's balance, and offers their vacation types. */
    async fill(person, isSaved, ask) {
      if (isSaved) return;
      balance.setEmployee(person);
      const vacationTypeMgr = attendanceModel().getVacationTypeMgr();
      const isCurrentUser = person.nId === form.models.getLoggedInUserMgr().GetLoginUserId();
      type.choices =
        isCurrentUser || vacationTypeMgr.mayManageVacationTypes()
          ? listActiveVacationTypeChoices()
          : (await ask(vacationTypeMgr.loadVacationTypesOfEmployee(person.nId), "hr_am.err.set.vat.loadcfg")).map(
              toTypeChoice,
            );
      if (type.choices.some(({ value }) => value === previousTypeId)) type.value = previousTypeId;
      balance.refreshBalance();
    },
  });
  form.on([type], onTypeChange);
  if (!form.isNew && !["", "0"].includes(precursor.value)) type.readOnly = true;
}

export const vacationAdjustmentRequestType = defineRequestType({
  id: requestTypeIds.nChangeVaTypeWftId,
  title: "hr_am.Vacation Adjust WF",
  model: CWftChangeVacation,
  /** Returns a function for each section, which fills in its fields and keeps them consistent. */
  rules(form) {
    const balance = new AdjustedBalance(form, () => computeAdjustmentMinutes(form));
    const compensationField = form.fields["Compensation Info"]["Comp. Minutes"];
    const onTypeChange = () => {
      // clear the compensation first, because `resetAdjustment` computes the adjustment from it
      compensationField.value = null;
      compensationField.unit = balance.unit;
      balance.resetAdjustment();
    };
    return {
      "Vacation Info": () => addVacationInfoRules(form, balance, onTypeChange),
      "Leave Info": () => addLeaveRules(form, balance, onTypeChange),
      "Travel Info": () => addTravelRules(form, balance),
      "Compensation Info"() {
        compensationField.unit = balance.unit;
        form.on([compensationField], () => balance.setAdjustment(compensationField.value ?? 0));
      },
      "Vacation Adj.": () => balance.addAdjustmentRules(),
    };
  },
  prepareSuccessor({ fields }, { nModelWfeId, cfgModelForm }) {
    fields["Vacation Info"].Precursor.preset(nModelWfeId);
    for (const sectionName of ["Leave Info", "Travel Info"] as const) {
      fields[sectionName].Precursor.preset(codecs.qword.read(cfgModelForm.getSubkeyOrEmpty(sectionName), "Precursor"));
    }
  },
});
