/** Registration of an employee for a lesson. */
import { lpk, models } from "#client";
import {
  alwaysSaved,
  autofill,
  bindFieldsToEmployee,
  costCenterField,
  defineFormModel,
  defineRequestType,
  departmentField,
  employeeDetailField,
  type Field,
  fieldSet,
  lessons,
  pagedPicker,
  precursorPicker,
  readOnlyText,
  textArea,
  userField,
} from "#forms";
import { FormatBigId } from "#records";
import { lessonState } from "../lesson-records.ts";
import { cityNameOf, departmentNameOf } from "../record-names.ts";
import { requestTypeIds } from "../request-types.ts";

/**
 * Shared by the pay department and the cost center, so that a change here applies to both fields.
 */
const payerFieldOptions = { required: true, optionalColumn: true };

/** @param fieldName field name in the page, and value name in requests of earlier versions */
const makeLessonDetailField = (label: string, fieldName: string) =>
  alwaysSaved(
    readOnlyText(label, { with: "LessonID", legacyNames: `~${fieldName}SaveRawValue`, name: `_${fieldName}` }),
  );

/**
 * The section's key must match the keys in `rules` and `shownRules` below, and the rule reads
 * Precursor, LessonID, Employee, "!HostDpt" and "!HostLocation" by these names. The lesson picker
 * is restricted to lessons whose status is `lessonState.registering`.
 */
const registrationSections = {
  "Register Info": fieldSet("hr_trn.wfreg.Register Info", {
    Precursor: precursorPicker("hr_trn.wf.Precursor:", requestTypeIds.nLessonRegistWftId),
    LessonID: pagedPicker(
      "hr_trn.wfreg.Training:",
      lessons,
      { nStatus: lessonState.registering },
      { required: true, none: true },
    ),
    "!HostDpt": makeLessonDetailField("hr_trn.wfreg.Department:", "HostDepartment"),
    "!HostLocation": makeLessonDetailField("hr_trn.wfreg.Location:", "HostLocation"),
    Employee: userField("hr_trn.wfreg.Employee:", { required: true }),
    "!Branch": employeeDetailField("branch", "Branch:"),
    "!Dpt": employeeDetailField("department", "Department:"),
    "!Manager": employeeDetailField("manager", "Manager:"),
    "!Site": employeeDetailField("site", "Site:"),
    "!Telephone": employeeDetailField("telephone", "Telephone:"),
    "Pay Department": departmentField("hr_trn.wf.Pay Department:", payerFieldOptions),
    "Cost Center": costCenterField("hr_trn.wf.Cost Center:", payerFieldOptions),
    Reason: textArea("hr_trn.wfreg.Reason:"),
  }),
};

export class CWftCourseRegister extends defineFormModel(registrationSections, {
  GetTel: "GetTelephone",
  stTel: "stTelephone",
}) {}

/**
 * Looked up at each call and not at import, because view.ts imports this module before it assigns
 * `mdlTrnMgr`. The `!` relies on that assignment.
 */
const trainingModel = () => models().mdlTrnMgr!;

/** Loads and shows the lesson's name, because a saved request has only its id. */
async function showLessonName(lesson: Field<string>): Promise<void> {
  // Kept for the comparison after the wait, since another lesson may be picked while the name
  // loads.
  const id = lesson.value;
  // Goes on only if the text is still the bare formatted id. A text that already has a name
  // differs from it, so a repeated call loads nothing.
  if (id === "" || id === "0" || lesson.text !== FormatBigId(id)) return;
  const lessonName = await trainingModel().GetLessonMgr().GetNameById(id);
  // Without the first check, a slow answer could put the name of an earlier lesson beside a newer
  // choice. If the lookup gives <Invalid>, the plain id stays. With the name "Safety" and the
  // formatted id 12, the text becomes "Safety [12]".
  if (lesson.value === id && lessonName !== lpk("<Invalid>")) lesson.text = `${lessonName} [${FormatBigId(id)}]`;
}

export const lessonRegistrationRequestType = defineRequestType({
  id: requestTypeIds.nLessonRegistWftId,
  title: "hr_trn.Training Register",
  revocable: true,
  model: CWftCourseRegister,
  // the form shows a lesson by the name of its course, so it needs the table of courses
  tables: ({ models }) => [models.mdlTrnMgr],
  rules: {
    "Register Info"(form) {
      const { "Register Info": info } = form.fields;
      bindFieldsToEmployee(form, info.Employee, {
        requests: [info.Precursor],
        defaultsToUser: true,
        revertOnFailure: true,
      });
      // `filledFields` lists the same two fields that `fill` writes, so both have to change
      // together.
      autofill(form, info.LessonID, {
        load: (id) => trainingModel().GetLessonMgr().read(id),
        errorKey: "hr_trn.err.les.loadcfg",
        filledFields: [info["!HostDpt"], info["!HostLocation"]],
        // The lesson's record has only codes for its department and city. They are turned into
        // names here, so the fields hold the names as they were known when the lesson was chosen.
        fill(lesson) {
          info["!HostDpt"].value = departmentNameOf(lesson.stDepartment);
          info["!HostLocation"].value = cityNameOf(lesson.nGeoSite);
        },
        revertOnFailure: true,
        // a failed load may restore the saved lesson, which has no name yet
        onChange: () => void showLessonName(info.LessonID),
      });
    },
  },
  shownRules: { "Register Info": ({ fields }) => showLessonName(fields["Register Info"].LessonID) },
});
