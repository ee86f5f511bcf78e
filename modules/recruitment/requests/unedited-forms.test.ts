/** A form that is opened and saved without edits keeps its values. */
import { beforeEach, expect, it } from "vitest";
import { requestsOf } from "../../../server/requests.ts";
import { CWorkFlow } from "../../../src/workflow/model/workflow.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CWftHire, hire } from "./hire.ts";
import { CWftInterview, interview } from "./interview.ts";
import { CWftJobRequstion, requisition } from "./requisition.ts";

/**
 * Set again before each test, since both tests below open their forms with it.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});

const firstOfMarch = 1709251200000000n;

/**
 * The drafts are input and expected result at once. Ids such as 727415193600000457 are longer than
 * a JavaScript number can hold exactly, and 4.25 and 12000.5 have fractions, so a detour through
 * the wrong type would show as a changed line.
 */
const types: [string, { id: number }, new () => object, stored: string][] = [
  [
    "requisition",
    requisition,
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
    interview,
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
    hire,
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

it.each(types)("%s", async (_, type, Model, stored) => {
  // An unknown id gives no scheme, and then the request is opened without approver steps.
  const scheme = requestsOf(practice.server.company).schemes.find(({ id }) => id === type.id);
  const request = new CWorkFlow("7", tree("Scheme\\Type:DWORD=0"));
  // A step's position becomes its key, 00 for the first and 01 for the second, and its path
  // becomes the "Def." value. The arguments go into a subkey below it, which doesn't exist for
  // steps without any.
  for (const [index, { path, args }] of (scheme?.steps ?? []).entries()) {
    request.cfgScheme.WriteString(`Approver Path\\0${index}`, "Def.", path);
    if (args) request.cfgScheme.Insert(`Approver Path\\0${index}\\Args`, args);
  }
  const form = await tryForms(practice, type, Model).open(stored, { request });
  // Both sides are printed by the same helper and sorted, so indentation and order can't cause a
  // difference. A value that the form drops, adds or writes with another type does.
  expect(lines(form.export()).sort()).toEqual(lines(tree(stored)).sort());
});

// The form gets a single column, the site. The names at the end of each entry belong to values
// that must be sent even so.
it.each([
  [
    "interview",
    interview,
    CWftInterview,
    "[Interview Info]\nSite:DWORD=0",
    ["CandiID", "Name", "JobGrade", "JobLevel"],
  ],
  ["hire", hire, CWftHire, "[Hire Info]\nSite:DWORD=0", ["As Manager", "!Manager"]],
])(
  "some values of the %s are saved even if the scheme lacks their columns",
  async (_, type, Model, columns, relatedValues) => {
    const form = await tryForms(practice, type, Model as new () => object).open(columns, { isBlank: true });
    // The first section of the export is the one to check, whichever request type is being tested.
    const [section] = form.export().GetAllSubkeys(false);
    const sent = form.export().ObtainSubkey(section!);
    // Names that are found are filtered out, so the list in a failure message holds just the
    // missing ones.
    expect(relatedValues.filter((name) => !sent.IsValueExist("", name))).toEqual([]);
  },
);
