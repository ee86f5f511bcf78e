/** Requisition: a manager asks for new employees. After the approval, the server creates a job posting. */
import { lpk, models, postToThirdPartyPages } from "#client";
import {
  defineFormModel,
  defineRequestType,
  departmentField,
  type Form,
  fieldSet,
  jobPositionField,
  number,
  precursorPicker,
  readOnlyText,
  siteField,
  textArea,
} from "#forms";
import { requestTypeIds } from "../request-types.ts";
import { hireCountsSection } from "./hire-counts.ts";

const requisitionTypeId = requestTypeIds.nJobRequstionWftId;
const requiredFieldOptions = { required: true };

/**
 * The keys are the names under which values are saved, and the rule below is attached by the same
 * key. Respelling "Job Requstion" would cut the form off from stored requests.
 */
const requisitionSections = {
  "Job Requstion": fieldSet("hr_stf.wfjr.Job Requstion", {
    Precursor: precursorPicker("hr_stf.wf.Precursor:", requisitionTypeId),
    Department: departmentField("hr_stf.wfjr.Department:", requiredFieldOptions),
    "Hire Count": number("count", "hr_stf.wfjr.Hire count:", requiredFieldOptions),
    JobPos: jobPositionField("hr_stf.wfjr.Job Position:", requiredFieldOptions),
    Site: siteField("hr_stf.wfjr.Site:", requiredFieldOptions),
    "!Unscheduled": readOnlyText("hr_stf.wfjr.Above quota:", {
      saved: false,
      hidden: true,
      name: "Job Requstion_DisplayUnscheduledHireCount",
    }),
    Reason: textArea("hr_stf.wfjr.Reason:", { optionalColumn: true }),
  }),
  "Hire Count Schema": hireCountsSection,
};

export class CWftJobRequstion extends defineFormModel(requisitionSections) {}

/** A space. An empty text would show as "<None>", as if no hire were above the quota. */
const notCalculatedText = "\u00a0";

/** Shows how many of the hires are above the department's quota. */
function updateHiresAboveQuotaOnChange({ fields, models, on, task }: Form<typeof requisitionSections>): void {
  const { Department, "Hire Count": count, "!Unscheduled": aboveQuota } = fields["Job Requstion"];
  // Clears the old number before anything else, so it never stands beside a new department or
  // count. The value is set before the text, because a new value brings its own text.
  const updateHiresAboveQuota = task(async (ask) => {
    aboveQuota.value = "";
    aboveQuota.text = notCalculatedText;
    // An empty or invalid count is null and is treated as 0. Without a department or hires there
    // is nothing to ask, so the rule ends with the blank text.
    const [stDptId, nHireCount] = [Department.value, count.value ?? 0];
    if (stDptId === "" || nHireCount === 0) return;
    const departmentRecruitmentDataMgr = models.mdlStaffingMgr!.getDepartmentRecruitmentDataMgr();
    const response = departmentRecruitmentDataMgr.countHiresAboveQuota({ stDptId, nHireCount, bShowLoadMask: false });
    const errorKey = "hr_stf.wfjr.Error calculating the unscheduled hire count";
    // a failure doesn't prevent submitting, because the number isn't saved
    aboveQuota.value = String(await ask(response, errorKey, () => true));
    // Reached only after an answer, for example "3" for 5 hires in department "11". A failed
    // request leaves the field as it was, and once shown it stays visible.
    aboveQuota.hidden = false;
  });
  on([Department, count], updateHiresAboveQuota);
}

export const requisitionRequestType = defineRequestType({
  id: requisitionTypeId,
  title: "hr_stf.Job Requstion",
  model: CWftJobRequstion,
  tables: ({ models }) => [models.mdlHRCMNMgr],
  rules: { "Job Requstion": updateHiresAboveQuotaOnChange },
});

interface HideableButton {
  hidden: boolean;
}
interface DesktopWindow {
  app?: { IMPL?: { BMOD?: { HRSTAFFING?: { ctlJobPosting?: { EditJobPosting(id: string): void } } } } };
}

/** Adds a button that opens the requisition's job posting. Only the desktop client shows added buttons. */
export function addPostingButton(): void {
  // Returns "0" if there is no posting to open: for another request type, before the approval, or
  // without a stored successor. The current request is read at each call, because the same button
  // serves whichever request is open.
  const readPostingId = (): string => {
    const { nSchemeType, cfgSupplements, isApproved } = models().GetWorkFlowMgr().GetCurWf();
    return nSchemeType === requisitionTypeId && isApproved() ? cfgSupplements.ReadQWord("", "Successor") : "0";
  };
  // Does two things: it sets the button's `hidden` flag and returns the opposite as the answer
  // whether it can be shown. Both have to agree.
  const hideButtonWithoutPosting = (_: unknown, shownButton: HideableButton): boolean => {
    shownButton.hidden = readPostingId() === "0";
    return !shownButton.hidden;
  };
  const button = {
    text: lpk("hr_stf.wfjr.Open Related Job-posting..."),
    hidden: true,
    fnCanShow: hideButtonWithoutPosting,
    // The id is read on the click, not when the button is made. If a part of the desktop client's
    // object path is missing, the click does nothing.
    handler: () =>
      (globalThis as DesktopWindow).app?.IMPL?.BMOD?.HRSTAFFING?.ctlJobPosting?.EditJobPosting(readPostingId()),
  };
  postToThirdPartyPages({ type: "WorkFlow/AddButtons", iOption: { mixButtons: [button] } });
}
