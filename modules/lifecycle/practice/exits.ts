/** Offboarding ("check-out"): created when an employee is to leave, submitted by HR, approved by IT and HR. */
import { dayToMicroseconds, formatStoredDay, GetNowDate } from "#records";
import type { Company } from "../../../server/company.ts";
import { localize } from "../../../server/localize.ts";
import { requestStoreOf, type StoredRequest } from "../../../server/requests.ts";
import { type Push, Refusal } from "../../../server/routes.ts";
import { endEmployment, hrUserId, runOnDay, userStatus } from "./people.ts";

/**
 * The number goes into the offboarding request as "Type" and from there into the exit record. It
 * also decides the final status in completeOffboarding.
 */
export const exitType = { onProbation: 0, dismissed: 1, resigned: 2, contractEnded: 3, retired: 4 } as const;
const offboardingTypeId = 66306;

/** Creates an offboarding request. Its data about the employee comes from the earlier request, such as a resignation. */
export function createOffboardingRequest(company: Company, request: StoredRequest, type: number, push: Push): void {
  // The employee is the target of the earlier request, who need not be its applicant: HR applies
  // for a dismissal, for example.
  const { id, form, targetId } = request;
  // The lookup relies on addOffboardingScheme having run for this company. Without the scheme, the
  // assertion hides an undefined value.
  const scheme = requestStoreOf(company).schemes.find((one) => one.type === offboardingTypeId)!;
  // The earlier form keeps these texts under names that begin with "!", while the new form uses
  // plain names.
  const readEmployeeText = (name: string) => form.ReadString("Employee", name);
  const employeeData = {
    Precursor: id,
    Type: type,
    Name: company.people.get(targetId)!.name,
    Position: readEmployeeText("!JobPosition"),
    Site: readEmployeeText("!Site"),
    Branch: readEmployeeText("!Branch"),
    Department: readEmployeeText("!Dpt"),
    Manager: readEmployeeText("!Manager"),
    "Proposed LWD": String(dayToMicroseconds(GetNowDate())),
  };
  // HR becomes the applicant, and the employee is passed on as the target, which
  // completeOffboarding later uses to find the person.
  requestStoreOf(company).createRequestFor(hrUserId, scheme, { "Check Out": employeeData }, push, targetId);
}

/**
 * Runs after the last approval. It gathers the exit record from the request and the approvers'
 * forms, then leaves the change of the employee to endEmployment on the exit day.
 */
function completeOffboarding(company: Company, { id, form, targetId, decisions }: StoredRequest, push: Push): void {
  // The request's own form comes first and the decisions follow, so a section that an approver
  // filled in wins over the same section of the request. The result is undefined if no form has
  // the section.
  const findLatestSection = (name: string) =>
    [form, ...decisions.map((decision) => decision.form)]
      .findLast((tree) => tree.IsSubkeyExist(name))
      ?.ObtainSubkey(name);
  const offboardingSection = findLatestSection("Check Out")!;
  const readText = (name: string) => offboardingSection.ReadString("", name);
  const leavingType = offboardingSection.ReadDWord("", "Type");
  // Without an HR section the day is "0". If a day formats to an empty text, the exit date below
  // becomes today.
  const effectiveDay = findLatestSection("HR")?.ReadQWord("", "Effective Day") ?? "0";
  const exitRecord = {
    ExitDate: formatStoredDay(effectiveDay) || GetNowDate(),
    Type: leavingType,
    Reason: findLatestSection("Exit Interview")?.ReadString("", "Reason") ?? "",
    Position: readText("Position"),
    Branch: readText("Branch"),
    Department: readText("Department"),
    Manager: readText("Manager"),
    WfID: id,
  };
  // Type 4 leads to status 6. The types 0 to 3 all lead to status 8, which is the one that allows
  // a later check-in.
  const newStatus = leavingType === exitType.retired ? userStatus.retired : userStatus.terminated;
  // The record is fixed now, but the person is looked up when the day comes.
  runOnDay(dayToMicroseconds(exitRecord.ExitDate), () =>
    endEmployment(company, company.people.get(targetId)!, exitRecord, newStatus, push),
  );
}

/**
 * Must run before a resignation, dismissal or similar request is approved, because
 * createOffboardingRequest searches for this scheme.
 */
export function addOffboardingScheme(company: Company): void {
  requestStoreOf(company).addScheme({
    name: localize("离职手续|Employee Check-Out"),
    searchWords: "check-out exit",
    type: offboardingTypeId,
    // only the server creates check-outs
    mayApply: () => false,
    columns: {
      "Check Out": {
        Precursor: "qword",
        Type: "dword",
        Name: "text",
        Position: "text",
        Site: "text",
        Branch: "text",
        Department: "text",
        Manager: "text",
        "Proposed LWD": "qword",
        Contact: "text",
        Handover: "text",
      },
    },
    steps: [
      {
        approverCode: "U,4",
        fields: {
          IT: { Device: "dword", Account: "dword", EMail: "dword", Others: "dword" },
          Admin: { "Access Card": "dword", "Office Supplies": "dword", "Dining Card": "dword" },
        },
      },
      {
        approverCode: "R,2",
        fields: {
          Accounting: { "Outstanding Amounts": "dword" },
          // the type "text" makes "Effective Day" empty: the form then starts with the proposed last working day
          HR: { "Effective Day": "text", "Ter. of Employment": "dword", "Salary Settlement": "dword", Others: "dword" },
          "Exit Interview": { Reason: "text", Remarks: "text" },
        },
      },
    ],
    // Guarantees that a submitted request has a filled "Check Out" section, which
    // completeOffboarding reads without a further check.
    checkRequest({ form }) {
      if (form.ReadString("Check Out", "Name") === "") throw new Refusal("err.basic.user.not_exist", "", 400);
    },
    // Result 1 is a rejection. The exit was already decided by the earlier request, so approvers
    // can't refuse it here.
    checkDecision(_, { result }) {
      if (result === 1) throw new Refusal("err.hr.em.wf.checkout.rejected", "", 409);
    },
    onApproved: (request, push) => completeOffboarding(company, request, push),
  });
}
