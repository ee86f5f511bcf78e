/** A manager asks for new people; it becomes a job posting. */
import { lpk, models, post } from "#client";
import {
  defineWorkflow,
  department,
  type Form,
  fieldSet,
  formModel,
  jobPosition,
  number,
  precursorRequest,
  readOnlyText,
  site,
  textArea,
} from "#forms";
import { requestTypes } from "../request-types.ts";
import { hireCounts } from "./hire-counts.ts";

const type = requestTypes.nJobRequstionWftId;
const needed = { required: true };

const sections = {
  "Job Requstion": fieldSet("hr_stf.wfjr.Job Requstion", {
    Precursor: precursorRequest("hr_stf.wf.Precursor:", type),
    Department: department("hr_stf.wfjr.Department:", needed),
    "Hire Count": number("count", "hr_stf.wfjr.Hire count:", needed),
    JobPos: jobPosition("hr_stf.wfjr.Job Position:", needed),
    Site: site("hr_stf.wfjr.Site:", needed),
    "!Unscheduled": readOnlyText("hr_stf.wfjr.Above quota:", {
      saved: false,
      hidden: true,
      name: "Job Requstion_DisplayUnscheduledHireCount",
    }),
    Reason: textArea("hr_stf.wfjr.Reason:", { optionalColumn: true }),
  }),
  "Hire Count Schema": hireCounts,
};

export class CWftJobRequstion extends formModel(sections) {}

/** "<None>" would say that all hires are planned, while nobody knows yet. */
const unknown = "\u00a0";

/** Tells at once how many of the hires nobody has planned. */
function followQuota({ fields, models, on, task }: Form<typeof sections>): void {
  const { Department, "Hire Count": count, "!Unscheduled": aboveQuota } = fields["Job Requstion"];
  const calculate = task(async (ask) => {
    aboveQuota.value = "";
    aboveQuota.text = unknown;
    const [stDptId, nHireCount] = [Department.value, count.value ?? 0];
    if (stDptId === "" || nHireCount === 0) return;
    const groups = models.mdlStaffingMgr!.GetExtGroupMgr();
    // people go on typing meanwhile
    const answer = groups.CalcUnscheduledHireCount({ stDptId, nHireCount, bShowLoadMask: false });
    const failed = "hr_stf.wfjr.Error calculating the unscheduled hire count";
    // nothing of it is sent: the request does not need it
    aboveQuota.value = String(await ask(answer, failed, () => true));
    aboveQuota.hidden = false;
  });
  on([Department, count], calculate);
}

export const requisition = defineWorkflow({
  id: type,
  title: "hr_stf.Job Requstion",
  model: CWftJobRequstion,
  tables: ({ models }) => [models.mdlHRCMNMgr],
  rules: { "Job Requstion": followQuota },
});

interface Button {
  hidden: boolean;
}
interface PostingWindow {
  app?: { IMPL?: { BMOD?: { HRSTAFFING?: { ctlJobPosting?: { EditJobPosting(id: string): void } } } } };
}

/** For clients whose request view shows what modules add to it, and which have a window for postings. */
export function addPostingButton(): void {
  const posting = (): string => {
    const { nSchemeType, cfgSupplements, SelectStateIsApproved } = models().GetWorkFlowMgr().GetCurWf();
    return nSchemeType === type && SelectStateIsApproved() ? cfgSupplements.ReadQWord("", "Successor") : "0";
  };
  const button = {
    text: lpk("hr_stf.wfjr.Open Related Job-posting..."),
    hidden: true,
    fnCanShow(_: unknown, shown: Button): boolean {
      shown.hidden = posting() === "0";
      return !shown.hidden;
    },
    handler: () => (globalThis as PostingWindow).app?.IMPL?.BMOD?.HRSTAFFING?.ctlJobPosting?.EditJobPosting(posting()),
  };
  post({ type: "WorkFlow/AddButtons", iOption: { mixButtons: [button] } });
}
