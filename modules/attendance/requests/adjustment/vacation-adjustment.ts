/** HR corrects what somebody has of a vacation type: by hand, after a leave or a trip, or as a compensation. */
import { codecs, defineWorkflow } from "#forms";
import { managers } from "../../managers.ts";
import { requestTypes } from "../../request-types.ts";
import { bindApplicant } from "../applicant.ts";
import { allTypes, asChoice } from "../offered-types.ts";
import { AdjustedBalance, type AdjustmentForm } from "./balance.ts";
import { bindLeave, bindTravel, minutesFromCause } from "./causes.ts";
import { CWftChangeVacation } from "./model.ts";

/** Another employee has another balance, and perhaps not the type. */
function infoRules(form: AdjustmentForm, balance: AdjustedBalance, typeChanged: () => void): void {
  const info = form.fields["Vacation Info"];
  const { Employee: employee, "Vacation Type": type, Precursor: precursor } = info;
  const isOfLeave = form.fields["Leave Info"].Precursor.present;
  let wanted: number | null = null;

  form.on([employee], () => {
    if (!isOfLeave) wanted = type.value ?? wanted;
    type.value = null;
    type.choices = [];
    // the request that is taken up goes as well, and with it its hold on the type
    type.readOnly = isOfLeave;
    balance.setEmployee(null);
    balance.reset();
  });
  bindApplicant(form, info, {
    async fill(person, isStored, ask) {
      if (isStored) return;
      balance.setEmployee(person);
      const types = managers().GetVaTypeMgr();
      const isReader = person.nId === form.models.GetAppMgr().GetLoginUserId();
      type.choices =
        isReader || types.VacationTypeCanManage()
          ? allTypes()
          : (await ask(types.RetriveListByUID(person.nId), "hr_am.err.set.vat.loadcfg")).map(asChoice);
      if (type.choices.some(({ value }) => value === wanted)) type.value = wanted;
      balance.refresh();
    },
  });
  form.on([type], typeChanged);
  if (!form.isNew && !["", "0"].includes(precursor.value)) type.readOnly = true;
}

export const vacationAdjustment = defineWorkflow({
  id: requestTypes.nChangeVaTypeWftId,
  title: "hr_am.Vacation Adjust WF",
  model: CWftChangeVacation,
  rules(form) {
    const balance = new AdjustedBalance(form, () => minutesFromCause(form));
    const compensation = form.fields["Compensation Info"]["Comp. Minutes"];
    const typeChanged = () => {
      // the adjustment that shows then follows from it
      compensation.value = null;
      compensation.unit = balance.unit;
      balance.reset();
    };
    return {
      "Vacation Info": () => infoRules(form, balance, typeChanged),
      "Leave Info": () => bindLeave(form, balance, typeChanged),
      "Travel Info": () => bindTravel(form, balance),
      "Compensation Info"() {
        compensation.unit = balance.unit;
        form.on([compensation], () => balance.setAdjustment(compensation.value ?? 0));
      },
      "Vacation Adj.": () => balance.bind(),
    };
  },
  prepareSuccessor({ fields }, { nModelWfeId, cfgModelForm }) {
    fields["Vacation Info"].Precursor.preset(nModelWfeId);
    for (const cause of ["Leave Info", "Travel Info"] as const) {
      fields[cause].Precursor.preset(codecs.qword.read(cfgModelForm.ObtainSubkeyIfExist(cause), "Precursor"));
    }
  },
});
