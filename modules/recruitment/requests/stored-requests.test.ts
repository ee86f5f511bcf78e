/** Saved requests of this and earlier versions: third-party code can read them, and they are saved in the current format. */
import { beforeEach, expect, it } from "vitest";
import { requestStoreOf } from "../../../server/requests.ts";
import { CConfig } from "../../../src/core/config.ts";
import { findRequestsToLink } from "../../../src/workflow/forms/request-picker.ts";
import { CWorkFlow } from "../../../src/workflow/model/workflow.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CWftHire, hireRequestType } from "./hire.ts";
import { CWftInterview, interviewRequestType } from "./interview.ts";
import { CWftJobRequstion, requisitionRequestType } from "./requisition.ts";

/**
 * Assigned anew before each test. The tests that only build models from text never read it; those
 * that open forms pass it to tryForms.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

// The first half reads a tree that holds the department's text under the longer name from before,
// the second half replaces the values and checks under which names they are written.
it("third-party code writes a requisition's values by name; columns that the scheme lacks aren't saved", () => {
  const model = new CWftJobRequstion(
    tree("[Job Requstion]\nDepartment:STRING=9\n~~Job Requstion_DepartmentSaveRawValue:STRING=Old\nHire Count:DWORD=2"),
  );
  // A reason that isn't in the tree reads as an empty text, not as undefined, and the hire count
  // comes back as a number.
  expect([model.GetDepartment(), model.GetDepartmentTxt(), model.GetHireCount(), model.GetReason()]).toEqual([
    "9",
    "Old",
    2,
    "",
  ]);
  model.ResetJobRequstion({
    stDepartment: "12",
    stDepartmentSRV: "R",
    nJobPos: 3,
    stJobPosSRV: "J",
    nSite: 2,
    stSiteSRV: "S",
    nHireCount: 7,
    stReason: "r",
    stPrecursor: "5",
  });
  // The export goes into an empty config, so each line that is compared below was written by the
  // model and none is left over from the tree that it was built from.
  const form = new CConfig();
  model.ExportJobRequstion(form);
  // The comparison covers the whole section in order, so an extra line fails as well. Reason "r"
  // and the precursor "5" were set above but must be missing here, and the department's text is
  // now under "!Department" instead of the longer name.
  expect(lines(form.ObtainSubkey("Job Requstion"))).toEqual([
    "Department:STRING=12",
    "!Department:STRING=R",
    "Hire Count:DWORD=7",
    "JobPos:DWORD=3",
    "!JobPos:STRING=J",
    "Site:DWORD=2",
    "!Site:STRING=S",
  ]);
});

/**
 * The date is in microseconds since 1970: 1709251200 seconds are 2024-03-01 in UTC. Method and
 * Suggestion are 0 on purpose, to show that 0 survives as a value and isn't taken for a missing
 * one. In this template literal the doubled backslash gives a single one, so the scoring items are
 * a subsection of the record.
 */
const record = `
  [Interview Record]
  Date:QWORD=1709251200000000
  Method:DWORD=0
  Suggestion:DWORD=0
  Own:STRING=kept
  Suitable Jobs:STRING=3
  Remarks:STRING=fine
  [Interview Record\\Scoring Items]
  态度:DWORD=5`;

it("third-party code reads and writes an interview without a form", () => {
  // The candidate's id is 2^53 + 1, the first whole number that a JavaScript number can't hold. It
  // would turn into 9007199254740992 if it passed through a number on the way, so the ids are
  // compared as text.
  const form = tree(`${record}
  [Special Interviewer]
  02:DWORD=2
  !ItemValue02:STRING=Tom
  [Interview Info]
  CandiID:QWORD=9007199254740993
  Name:STRING=Ann
  JobPosting:QWORD=0
  Dpt. Path:STRING=A\\\\B`);
  const model = new CWftInterview(form);
  expect([
    model.GetInterviewRecordDateTxt(),
    model.GetInterviewRecordMethod(),
    model.GetInterviewRecordSuggestion(),
  ]).toEqual(["2024-03-01", 0, 0]);
  // Interviewers are found by the text of their step, with its leading zero: "02" is the key, 2
  // wouldn't find it. The name of the value with the display text is built from the same step,
  // "!ItemValue02".
  expect([model.listInterviewersByStep()["02"], model.GetCandiID(), model.GetCandiName()]).toEqual([
    { stSeq: "02", nValue: 2, stSRVName: "!ItemValue02", stValueSRV: "Tom" },
    "9007199254740993",
    "Ann",
  ]);
  // The tree has no appointment. Its text is then empty, while the plain getter returns a fixed
  // negative number, so callers can't test for a missing appointment with 0. A job posting of 0
  // stays the text "0", and a missing decision counts as false.
  expect([
    model.iInterviewInfo.stName,
    model.GetJobPosting(),
    model.GetAppointmentTxt(),
    model.GetAppointment(),
    model.GetFinalDecisionHire(),
    (model.iInterviewRecord.cfgScoringItems as CConfig).ReadDWord("", "态度"),
    Object.keys(model.iSpecialInterviewer.tblItems as object),
  ]).toEqual(["Ann", "0", "", "-62135596800000000", false, 5, ["02"]]);
  const sent = new CConfig();
  // No single value is passed, only a config with the whole section. The checks below need the
  // nested score of 5, the additional value Own and the method 0 to come through both the reset
  // and the export.
  model.ResetInterviewRecord({ cfgSpecialInterviewer: form.ObtainSubkey("Interview Record").copySubtree() });
  model.ExportInterviewRecord(sent);
  const written = sent.ObtainSubkey("Interview Record");
  expect([
    written.ReadDWord("Scoring Items", "态度"),
    written.ReadString("", "Own"),
    written.ReadDWord("", "Method"),
  ]).toEqual([5, "kept", 0]);
});

it("a candidate without a saved name has an empty name, not the id", () => {
  // One tree serves both models, since each reads the section of its own. If a getter fell back to
  // the id, it would return "7" here.
  const stored = tree("[Interview Info]\nCandiID:QWORD=7\n[Hire Info]\nCandiID:QWORD=7");
  expect([new CWftInterview(stored).GetCandiName(), new CWftHire(stored).GetName()]).toEqual(["", ""]);
});

it("values that third-party code writes can be read at once; id 0 has no name", () => {
  const [interview, hire, form] = [new CWftInterview(), new CWftHire(), new CConfig()];
  // The site isn't passed, and is expected to be 0 afterwards. The job posting is again 2^53 + 1,
  // so it only stays intact as text.
  interview.ResetInterviewInfo({ nJobPos: 0, stCandiID: "0", stJobPosting: "9007199254740993" });
  interview.ExportInterviewInfo(form);
  // Job 0 and candidate 0 stand for no choice, so the names that are exported for them must be
  // empty rather than "0".
  const texts = ["JobName", "Name"].map((name) => form.ReadString("Interview Info", name));
  const { stJobPosting, nJobPos, nSite } = interview.iInterviewInfo;
  expect([texts, stJobPosting, nJobPos, nSite]).toEqual([["", ""], "9007199254740993", 0, 0]);
  // In spite of its prefix, stJobPosition takes a number, and it is saved as a DWORD. Its display
  // text goes into a value of its own with "!" before the name.
  hire.ResetJobInfo({ stJobPosition: 3, stJobPositionSRV: "Sales" });
  hire.ExportJobInfo(form);
  expect(lines(form.ObtainSubkey("Job Info"))).toEqual(["Job Position:DWORD=3", "!Job Position:STRING=Sales"]);
  // The score is passed as the number 4.25 in fScore but read back as the text "4.25" from
  // stScore. The job info that was set before must still be there after this second reset, which
  // concerns another section.
  hire.ResetInterviewInfo({ stPrecursor: "5", fScore: 4.25 });
  const { stJobPosition, stJobPositionSRV } = hire.iJobInfo;
  expect([stJobPosition, stJobPositionSRV, hire.GetPrecursor(), hire.iInterviewInfo.stScore]).toEqual([
    ...[3, "Sales"],
    ...["5", "4.25"],
  ]);
});

it("an interviewer's saved record keeps its values, and further suitable jobs are added to it", async () => {
  const { open, exportColumns } = tryForms(practice, interviewRequestType, CWftInterview);
  // The columns that tryForms exports are the base, and the saved record is imported over them at
  // the root. The form is thus opened with both the scheme's columns and values that were saved
  // before.
  const stored = tree(exportColumns(1));
  stored.Import("", tree(record));
  const form = await open(stored.toIni(), { level: 2, request: new CWorkFlow("7", new CConfig()) });
  // The cast goes through unknown because the general type of a form's fields doesn't know the
  // interview's sections. The field with "!" holds the names of the jobs, while their ids are in
  // "Suitable Jobs".
  const { "!Suitable Job": job, Method } = (form.fields as unknown as CWftInterview["fields"])["Interview Record"];
  // The stored job id 3 shows as its name, and the stored method 0 shows as a real choice instead
  // of an empty field.
  expect([job.text, Method.text]).toEqual(["销售代表", "Mail / Express"]);
  // Choosing job 5 adds to the list instead of replacing it: the ids go from "3" to "3,5" and the
  // names grow in step. The score of 5 and the suggestion of 0 weren't touched and must be sent as
  // they were.
  job.input(5);
  const sent = form.toTree().ObtainSubkey("Interview Record");
  expect([
    job.text,
    sent.ReadString("", "Suitable Jobs"),
    sent.ReadDWord("Scoring Items", "态度"),
    sent.ReadDWord("", "Suggestion"),
  ]).toEqual(["销售代表, 研发工程师", "3,5", 5, 0]);
});

it("the successor of a rejected hire is linked to the same interview and to the rejected hire", async () => {
  const { open } = tryForms(practice, hireRequestType, CWftHire);
  // Only the link to the interview is stored. Its id has 18 digits, too many for a JavaScript
  // number, so the pickers have to keep it as text.
  const stored = "[Interview Info]\nPrecursor:QWORD=727415193600000789";
  const form = await open(stored);
  // The hook is optional in the request type, hence the condition. The test still fails if it is
  // missing, because the id "5" of the rejected hire reaches the form only through this call.
  if (hireRequestType.prepareSuccessor)
    hireRequestType.prepareSuccessor(form as never, { nModelWfeId: "5", cfgModelForm: tree(stored) });
  // Both requests are to be linked, first the rejected hire and then the interview, but the
  // precursor itself stays the interview.
  expect([findRequestsToLink(form.requestPickers), form.precursorPicker?.value]).toEqual([
    ["5", "727415193600000789"],
    "727415193600000789",
  ]);
  // A second form, opened from the same text without the preparation, gives the values to compare
  // with. So the additional link to request 5 must not change what is sent as interview info.
  expect(lines(form.toTree().ObtainSubkey("Interview Info"))).toEqual(
    lines((await open(stored)).toTree().ObtainSubkey("Interview Info")),
  );
});

it("a hire from an earlier version keeps all values, and all digits of its ids", async () => {
  // Display texts have names here that differ from value to value: some are built from section and
  // column, such as "~~Hire Info_BranchSaveRawValue", others are shorter, such as "~~SitePath" or
  // "~~DptPath". Each has to be mapped to the current name on its own.
  const stored = `
    [Hire Info]
    JobPosting:QWORD=727415193600000123
    ~~JobPostingSaveRawValue:STRING=Gardener
    CandiID:QWORD=727415193600000457
    Name:STRING=Ann
    Site:DWORD=66
    ~~SitePath:STRING=Park
    Department:STRING=77
    ~~DptPath:STRING=Garden
    As Manager:BOOL=yes
    ~~Hire Info_Department_ManagerSaveRawValue:STRING=Tom
    Branch:STRING=78
    ~~Hire Info_BranchSaveRawValue:STRING=B
    Employer:STRING=79
    ~~Hire Info_EmployerSaveRawValue:STRING=E
    Cost Center:DWORD=80
    ~~Hire Info_Cost CenterSaveRawValue:STRING=C
    Type:DWORD=2
    Status:DWORD=1
    Onboard Day:QWORD=1709251200000000
    [Interview Info]
    Precursor:QWORD=727415193600000789
    Date:QWORD=1709164800000000
    [Job Info]
    Job Position:DWORD=81
    ~~JobPositionName:STRING=Gardener [G]
    Others:STRING=Flat`;
  const { open } = tryForms(practice, hireRequestType, CWftHire);
  const form = (await open(stored)).toTree();
  // Both sides are sorted, so only the lines count and not their order. The manager's text ends up
  // under "!Manager", although its earlier name also contains the department. The nested arrays
  // are only groups and are spread into one list.
  expect(lines(form.ObtainSubkey("Hire Info")).sort()).toEqual(
    [
      ...[
        "JobPosting:QWORD=727415193600000123",
        "!JobPosting:STRING=Gardener",
        "CandiID:QWORD=727415193600000457",
        "Name:STRING=Ann",
      ],
      ...[
        "Site:DWORD=66",
        "!Site:STRING=Park",
        "Department:STRING=77",
        "!Department:STRING=Garden",
        "As Manager:BOOL=yes",
      ],
      ...["!Manager:STRING=Tom", "Branch:STRING=78", "!Branch:STRING=B", "Employer:STRING=79", "!Employer:STRING=E"],
      ...[
        "Cost Center:DWORD=80",
        "!Cost Center:STRING=C",
        "Type:DWORD=2",
        "Status:DWORD=1",
        "Onboard Day:QWORD=1709251200000000",
      ],
    ].sort(),
  );
  expect(form.ReadQWord("Interview Info", "Precursor")).toBe("727415193600000789");
  // without a salary, the salary type isn't saved either
  expect(lines(form.ObtainSubkey("Job Info"))).toEqual([
    "Job Position:DWORD=81",
    "!Job Position:STRING=Gardener [G]",
    "Others:STRING=Flat",
  ]);
  // The model reads the earlier format directly as well, without a form that converts it first.
  const model = new CWftHire(tree(stored));
  // The precursor's text is its id in groups of 4, 4, 4 and the remaining 6 digits:
  // 727415193600000789 becomes 7274-1519-3600-000789.
  expect([
    model.GetSiteTxt(),
    model.GetManager(),
    model.GetName(),
    model.GetInterviewInfoPrecursorTxt(),
    model.GetStatus(),
  ]).toEqual(["Park", "Tom", "Ann", "7274-1519-3600-000789", 1]);
  // A reset replaces the section instead of merging into it: the branch was 78, isn't passed here,
  // and is empty afterwards.
  model.ResetHireInfo({ stName: "Bob", stCandiID: "5", bAsManager: false });
  expect([model.GetName(), model.GetCandiID(), model.GetAsManager(), model.GetBranch()]).toEqual([
    "Bob",
    "5",
    false,
    "",
  ]);
});

/**
 * Midnight UTC of 2024-03-01 in microseconds. The template literals below write the bigint as
 * plain digits, without the "n".
 */
const firstOfMarch = 1709251200000000n;

/**
 * Each entry holds the name for the test's title, the request type, its model and a draft in the
 * current format, where display texts have "!" before the name. The drafts are the expected result
 * too, so a value that is added here must be one that the form sends back unchanged.
 */
const types: [string, { id: number }, new () => object, stored: string][] = [
  [
    "requisition",
    requisitionRequestType,
    CWftJobRequstion,
    `[Job Requstion]
    Precursor:QWORD=727415193600000001
    Department:STRING=77
    !Department:STRING=Garden
    JobPos:DWORD=55
    !JobPos:STRING=Gardener [G]
    Site:DWORD=66
    !Site:STRING=Park
    Hire Count:DWORD=3
    Reason:STRING=spring`,
  ],
  [
    "interview",
    interviewRequestType,
    CWftInterview,
    `[Interview Info]
    Precursor:QWORD=0
    JobPosting:QWORD=727415193600000123
    !JobPosting:STRING=Gardener
    CandiID:QWORD=727415193600000457
    Name:STRING=Ann
    Department:STRING=77
    Dpt. Path:STRING=Garden
    Site:DWORD=66
    Site Path:STRING=Park
    JobPos:DWORD=55
    JobName:STRING=Gardener [G]
    JobGrade:DWORD=4
    JobLevel:STRING=L
    Appointment:QWORD=${firstOfMarch}
    [Special Interviewer]
    01:DWORD=88
    !ItemValue01:STRING=Tom`,
  ],
  [
    "hire",
    hireRequestType,
    CWftHire,
    `[Hire Info]
    JobPosting:QWORD=727415193600000123
    !JobPosting:STRING=Gardener
    CandiID:QWORD=727415193600000457
    Name:STRING=Ann
    Site:DWORD=66
    !Site:STRING=Park
    Department:STRING=77
    !Department:STRING=Garden
    As Manager:BOOL=yes
    !Manager:STRING=Tom
    Branch:STRING=78
    !Branch:STRING=B
    Employer:STRING=79
    !Employer:STRING=E
    Cost Center:DWORD=80
    !Cost Center:STRING=C
    Type:DWORD=2
    Status:DWORD=1
    Onboard Day:QWORD=${firstOfMarch}
    [Interview Info]
    Precursor:QWORD=727415193600000789
    Date:QWORD=${firstOfMarch}
    Score:FLOAT=4.25
    [Job Info]
    Job Position:DWORD=81
    !Job Position:STRING=Gardener [G]
    Salary:FLOAT=12000.5
    Salary Type:DWORD=1
    Others:STRING=Flat`,
  ],
];

it.each(types)(
  "a draft that is opened and saved without changes stays the same: %s",
  async (_, type, Model, stored) => {
    // The scheme is looked up by the id of the request type. If there is none, the loop below has
    // no steps and the request keeps an empty approver path.
    const scheme = requestStoreOf(practice.server.company).schemes.find(({ id }) => id === type.id);
    const request = new CWorkFlow("7", tree("Scheme\\Type:DWORD=0"));
    // The steps of the scheme are written into the request the way a request stores them, under
    // keys made of "0" and the index: the first step is 00, the second 01. Arguments are only
    // added for steps that have them.
    for (const [index, { approverCode, args }] of (scheme?.steps ?? []).entries()) {
      request.cfgScheme.WriteString(`Approver Path\\0${index}`, "Def.", approverCode);
      if (args) request.cfgScheme.insertWithoutCopying(`Approver Path\\0${index}\\Args`, args);
    }
    const form = await tryForms(practice, type, Model).open(stored, { request });
    // The expected text passes through the same parser and printer as the form's tree, so its
    // indentation doesn't matter. Sorting removes the order of the lines from the comparison, and
    // what remains must match in both directions: nothing lost, nothing added.
    expect(lines(form.toTree()).sort()).toEqual(lines(tree(stored)).sort());
  },
);

// These schemes have the site as their only column. The last item of each entry names the values
// that must be sent nevertheless.
it.each([
  [
    "interview",
    interviewRequestType,
    CWftInterview,
    "[Interview Info]\nSite:DWORD=0",
    ["CandiID", "Name", "JobGrade", "JobLevel"],
  ],
  ["hire", hireRequestType, CWftHire, "[Hire Info]\nSite:DWORD=0", ["As Manager", "!Manager"]],
])(
  "some values of the %s are saved even if the scheme lacks their columns",
  async (_, type, Model, columns, relatedValues) => {
    const form = await tryForms(practice, type, Model as new () => object).open(columns, { isBlank: true });
    // The section's name is taken from what the form sends, so one test body works for both types.
    // It relies on the expected section being the first one.
    const [section] = form.toTree().listSubkeyNames(false);
    const sent = form.toTree().ObtainSubkey(section!);
    // The filter keeps the names that are missing, so a failure lists exactly those. Only their
    // presence is checked, not what they hold.
    expect(relatedValues.filter((name) => !sent.IsValueExist("", name))).toEqual([]);
  },
);
