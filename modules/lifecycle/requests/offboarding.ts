/** Offboarding, which users see as "check-out". The server creates the request; the departments fill in their checklists. */
import {
  choice,
  date,
  defineFormModel,
  defineRequestType,
  type Field,
  type Form,
  type FormContext,
  fieldSet,
  makeChoicesFromTexts,
  readOnlyText,
  requestPicker,
  textArea,
  textBox,
} from "#forms";
import { texts } from "#records";
import { makeChecklistGetters, makeChecklistSections } from "./checklists.ts";
import { makeSectionGetters } from "./getters.ts";

/**
 * Builds the offboarding form from three parts: the employee's own section, one checklist per
 * department, and the exit interview. The same table of checklist items feeds both the sections
 * and the getters of the model class, so a new item reaches both. When a section is set up, its
 * rule may still change it: HR takes over a day from the Check Out section, and the exit interview
 * loads its reasons from the company's options.
 */
const othersLabelKey = "hr_em.wf.Others:";
/**
 * The outer keys are section names and the inner keys are column names in the saved request, so
 * renaming one loses touch with existing data. A plain text is the label of an ordinary item,
 * while "Effective Day" brings its own field.
 */
const checklistItems = {
  Dpt: {
    Handover: "hr_em.check_out.Dpt.Handover:",
    Files: "hr_em.check_out.Files:",
    "Standing Books": "hr_em.check_out.Standing Books:",
    Seals: "hr_em.check_out.Seals:",
    Others: othersLabelKey,
  },
  IT: {
    Device: "hr_em.check_out.Device:",
    Account: "hr_em.check_out.Account:",
    EMail: "hr_em.check_out.EMail:",
    Others: othersLabelKey,
  },
  Admin: {
    "Office Supplies": "hr_em.check_out.Office Supplies:",
    "Access Card": "hr_em.check_out.Access Card:",
    Pass: "hr_em.check_out.Pass:",
    "Parking Permit": "hr_em.check_out.Parking Permit:",
    "Dining Card": "hr_em.check_out.Dining Card:",
    Others: othersLabelKey,
  },
  Accounting: { "Outstanding Amounts": "hr_em.check_out.Outstanding Amounts:", Others: othersLabelKey },
  HR: {
    "Effective Day": date("hr_em.wf.Effective Day:", { required: true }),
    "Employee Handbook": "hr_em.check_out.Employee Handbook:",
    "Ter. of Employment": "hr_em.check_out.Ter. of Employment:",
    "Ter. of Social Ins.": "hr_em.check_out.Ter. of Social Ins.:",
    "Ter. of Commer. Ins.": "hr_em.check_out.Ter. of Commer. Ins.:",
    "Salary Settlement": "hr_em.check_out.Salary Settlement:",
    "Option Handling": "hr_em.check_out.Option Handling:",
    Others: othersLabelKey,
  },
};

/**
 * A scheme may leave these columns out; where it has them, they must be filled in.
 */
const requiredIfPresent = { required: true, optionalColumn: true };

const offboardingSection = fieldSet("hr_em.check_out.Check Out", {
  Precursor: requestPicker("hr_em.wf.Precursor:", {}, { readOnly: true, link: "never" }),
  "Proposed LWD": date("hr_em.check_out.Proposed LWD:", { required: true }),
  Name: readOnlyText("hr_em.wf.Name:"),
  Branch: readOnlyText("hr_em.user.Branch:"),
  Department: readOnlyText("hr_em.user.Department:"),
  Type: choice("dword", "hr_em.user.exit.Type:", {
    required: true,
    readOnly: true,
    // Users can't choose a type here, although one is required, so the field needs a value to
    // start with.
    start: () => 0,
    // Choices are made on request, because the language pack may be set after this module has
    // loaded.
    choices: () => makeChoicesFromTexts("hr_em.user.exit.exit_type", 6),
  }),
  Position: readOnlyText("hr_em.user.Position:"),
  Site: readOnlyText("hr_em.user.Site:"),
  Manager: readOnlyText("Report Manager:"),
  Residence: textArea("hr_em.check_out.Residence:", requiredIfPresent),
  Contact: textBox("hr_em.check_out.Contact:", requiredIfPresent),
  Handover: textArea("hr_em.check_out.Handover:", requiredIfPresent),
  Others: textArea(othersLabelKey, requiredIfPresent),
});
/**
 * Reason has no choices of its own here: loadExitReasons sets them once the company's options have
 * arrived.
 */
const exitInterviewSection = fieldSet("hr_em.check_out.Exit Interview:", {
  Reason: choice("text", "hr_em.check_out.Reason:", { required: true }),
  Remarks: textArea("hr_em.check_out.Remarks:"),
});

/**
 * The context lets the checklists add items that only the opened scheme has, such as a column
 * "Badge" under IT.
 */
const makeOffboardingSections = (context?: FormContext) => ({
  "Check Out": offboardingSection,
  ...makeChecklistSections(checklistItems, context),
  "Exit Interview": exitInterviewSection,
});
type OffboardingForm = Form<ReturnType<typeof makeOffboardingSections>>;

/**
 * The order of the spreads matters: where two of them make a getter of the same name, the later
 * one wins.
 */
export class CWftCheckOut extends defineFormModel(makeOffboardingSections, {
  ...makeChecklistGetters(checklistItems),
  ...makeSectionGetters("Dpt", Object.keys(checklistItems.Dpt), ""),
  ...makeSectionGetters("Exit Interview", Object.keys(exitInterviewSection.fields)),
}) {}

async function loadExitReasons({ fields, models, task }: OffboardingForm): Promise<void> {
  const { Reason } = fields["Exit Interview"];
  const loadReasonChoices = task(async (ask) => {
    // The options must have arrived before getAdvancedOptions is read below.
    await ask(models.GetUserMgr().loadAdvancedOptions(), "err.basic.user.loadcfg");
    const reasons = texts.readAt(models.GetUserMgr().getAdvancedOptions(), "HR", "Exit Reasons").filter(Boolean);
    Reason.choices = reasons.map((value) => ({ value, text: value }));
    // A saved reason that has since left the company's list is cleared; as the field is required,
    // somebody must choose again.
    if (!reasons.includes(Reason.value)) Reason.value = "";
  });
  await loadReasonChoices();
}

function fillInProposedDay({ fields, trees }: OffboardingForm): void {
  // The cast is needed because the HR table mixes labels with a ready field, so the type of this
  // entry is not known to be a date.
  const effectiveDay = fields.HR["Effective Day"] as Field<string>;
  // an empty text in the scheme's column means: start with the day that the employee has proposed
  const usesProposedDay = trees.at(-1)!.ReadRawValue("HR", "Effective Day") === "";
  // With "STRING=" and 1 March 2024 proposed, the field starts with 2024-03-01. With "QWORD=0" the
  // raw value is a number, so the day stays empty and the form is not valid until it is filled in.
  if (usesProposedDay) effectiveDay.value = fields["Check Out"]["Proposed LWD"].value;
}

/**
 * The keys under `rules` must match the section names from makeOffboardingSections.
 */
export const offboardingRequestType = defineRequestType({
  id: 66306,
  title: "hr_em.Check Out WF",
  model: CWftCheckOut,
  rules: {
    HR: fillInProposedDay,
    "Exit Interview": loadExitReasons,
  },
  prepareSuccessor: false,
});
