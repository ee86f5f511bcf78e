/** Somebody registers an employee for a training. */
import { lpk, models } from "#client";
import {
  alwaysSaved,
  autofill,
  bindEmployee,
  costCenter,
  defineWorkflow,
  department,
  employeeDetail,
  type Field,
  fieldSet,
  formModel,
  lessons,
  paged,
  precursorRequest,
  readOnlyText,
  textArea,
  user,
} from "#forms";
import { FormatBigId } from "#records";
import { lessonState } from "../lesson-records.ts";
import { registrationType } from "../summary.ts";
import { cityName, departmentName } from "../titles.ts";

/**
 * A new request must have these, but a stored one that lacks the column is left without it when it
 * is saved again.
 */
const needed = { required: true, optionalColumn: true };

/** `name` is the one that older requests and the page have. */
const ofTraining = (label: string, name: string) =>
  alwaysSaved(readOnlyText(label, { with: "LessonID", legacyNames: `~${name}SaveRawValue`, name: `_${name}` }));

/**
 * The keys are the column names, and their order is the order in which a request is written. Names
 * with "!" hold the texts shown at the time, which are saved so that an old request doesn't change
 * with today's data.
 */
const sections = {
  "Register Info": fieldSet("hr_trn.wfreg.Register Info", {
    Precursor: precursorRequest("hr_trn.wf.Precursor:", registrationType),
    LessonID: paged(
      "hr_trn.wfreg.Training:",
      lessons,
      { nStatus: lessonState.registering },
      { required: true, none: true },
    ),
    "!HostDpt": ofTraining("hr_trn.wfreg.Department:", "HostDepartment"),
    "!HostLocation": ofTraining("hr_trn.wfreg.Location:", "HostLocation"),
    // nobody can't take part
    Employee: user("hr_trn.wfreg.Employee:", { required: true }),
    "!Branch": employeeDetail("branch", "Branch:"),
    "!Dpt": employeeDetail("department", "Department:"),
    "!Manager": employeeDetail("manager", "Manager:"),
    "!Site": employeeDetail("site", "Site:"),
    "!Telephone": employeeDetail("telephone", "Telephone:"),
    "Pay Department": department("hr_trn.wf.Pay Department:", needed),
    "Cost Center": costCenter("hr_trn.wf.Cost Center:", needed),
    Reason: textArea("hr_trn.wfreg.Reason:"),
  }),
};

/**
 * Other code asks for the telephone as GetTel and stTel, while the column !Telephone would give
 * the longer names.
 */
export class CWftCourseRegister extends formModel(sections, { GetTel: "GetTelephone", stTel: "stTelephone" }) {}

/**
 * Looked up at each use, because the manager in models() can be replaced after this module has
 * loaded.
 */
const managers = () => models().mdlTrnMgr!;

/** A stored training is only an id; people want to know which one it is. */
async function nameTraining(training: Field<string>): Promise<void> {
  const id = training.value;
  // Only a text that is still the bare id is replaced. A choice from the list already has its
  // name, and a saved text must stay.
  if (id === "" || id === "0" || training.text !== FormatBigId(id)) return;
  const name = await managers().GetLessonMgr().GetNameById(id);
  // Another training may have been chosen while the name was loading, so the id is compared again.
  // Without a known name the bare id stays, which says more than the invalid text.
  if (training.value === id && name !== lpk("<Invalid>")) training.text = `${name} [${FormatBigId(id)}]`;
}

export const registration = defineWorkflow({
  id: registrationType,
  title: "hr_trn.Training Register",
  revocable: true,
  model: CWftCourseRegister,
  // trainings are known by the names of their courses
  tables: ({ models }) => [models.mdlTrnMgr],
  rules: {
    "Register Info"(form) {
      const { "Register Info": info } = form.fields;
      // The earlier request belongs to the employee, so it is emptied when another one is chosen.
      bindEmployee(form, info.Employee, {
        requests: [info.Precursor],
        defaultsToUser: true,
        revertOnFailure: true,
      });
      autofill(form, info.LessonID, {
        load: (id) => managers().GetLessonMgr().read(id),
        errorKey: "hr_trn.err.les.loadcfg",
        filledFields: [info["!HostDpt"], info["!HostLocation"]],
        // Both fields get names instead of ids, as these texts are what is saved with the request.
        fill({ stDepartment, nGeoSite }) {
          info["!HostDpt"].value = departmentName(stDepartment);
          info["!HostLocation"].value = cityName(nGeoSite);
        },
        revertOnFailure: true,
        // the stored one may come back
        onChange: () => void nameTraining(info.LessonID),
      });
    },
  },
  shownRules: { "Register Info": ({ fields }) => nameTraining(fields["Register Info"].LessonID) },
});
