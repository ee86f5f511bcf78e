/** Fields of requisition, interview and hire that depend on other fields, also when HTTP requests fail or overlap. */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { RequestState, requestStoreOf } from "../../../server/requests.ts";
import { models } from "../../../src/app/models.ts";
import type { Field } from "../../../src/workflow/forms/field.ts";
import { asFormField } from "../../../src/workflow/forms/form-field.ts";
import { CWorkFlow } from "../../../src/workflow/model/workflow.ts";
import { lines, type Practice, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { CWftHire, hireRequestType } from "./hire.ts";
import { CWftInterview, interviewRequestType } from "./interview.ts";
import { CWftJobRequstion, requisitionRequestType } from "./requisition.ts";

/**
 * Replaced before each test. Helpers must therefore read it when they run and not keep a copy from
 * load time.
 */
let practice: Practice;
beforeEach(async () => {
  practice = await startPractice();
});
/**
 * A function rather than a constant, so the manager is looked up inside a running test, after
 * beforeEach has started the practice.
 */
const postings = () => models().mdlStaffingMgr!.GetJobPostingMgr();
const loadPosting = "POST /KVB/DAPI/HR/STF/SVO/JobPosting/Get";

describe("a requisition", () => {
  it("shows how many hires are above the quota; only the latest request counts", async () => {
    // The tests get at a form in two ways: `model.fields` gives the typed fields by section, while
    // `form` is what is saved, checked and submitted.
    const { open, exportColumns, model } = tryForms(practice, requisitionRequestType, CWftJobRequstion);
    const form = await open(exportColumns(), { isBlank: true });
    const { Department, "Hire Count": count, "!Unscheduled": above } = model.fields["Job Requstion"];
    // Counted before the first input to prove that a hire count without a department sends no
    // request. The rule returns early, and the field for the excess stays hidden.
    const callCount = practice.server.calls.length;
    count.input(5);
    expect([practice.server.calls.length, above.hidden]).toEqual([callCount, true]);
    // Both departments are chosen without waiting, so two calculations overlap. The 3 must be the
    // answer for department "11", whichever response arrives last.
    Department.input("12");
    Department.input("11");
    // Awaited for its side effect: the calculation has finished once it resolves. Without this
    // wait, the expectations would look at the fields too early.
    await form.isReadyToSave();
    expect([above.value, above.hidden]).toEqual(["3", false]);
    // `typeText` goes through the parsing of typed text, which `input` skips. "-4" isn't a valid
    // count, so the value becomes null, the rule treats that as 0 hires, and the 3 from before
    // disappears.
    asFormField(count).typeText("-4");
    await form.isReadyToSave();
    expect([count.value, above.value]).toEqual([null, ""]);
    // neither this department nor its parents plan their hires
    count.input(1);
    // The calculation fails for this department. The text is then still the no-break space set at
    // the start of the rule, which `trim()` removes. The list with a single box text also proves
    // that the overtaken request for department "11" reported nothing.
    Department.input("13");
    await form.isReadyToSave();
    expect([above.value, above.text.trim(), practice.boxTexts]).toEqual([
      "",
      "",
      [expect.stringContaining("unscheduled hire count<br/>The hire cound schedule are disabled")],
    ]);
    // a request can be submitted without the hire schedule
    expect(await form.isReadyToSubmit()).toBe(true);
  });

  it("shows in each step's form how its hires were allocated, and doesn't save it", async () => {
    // The allocation is stored by department id: 2 hires for department "11". The entry with an
    // empty name holds the 3 hires that no schedule covers, and it is shown as "〈Unscheduled〉".
    const request = new CWorkFlow(
      "7",
      tree("[Supplements]\nSuccessor:QWORD=8\n[Supplements\\JobCount Alloc.]\n11:DWORD=2\n:DWORD=3"),
    );
    const { open, exportColumns } = tryForms(practice, requisitionRequestType, CWftJobRequstion);
    // Level 0 is opened with the requisition's own columns and level 1 with an empty form. The
    // table must appear in both, since it comes from the request's supplements and not from the
    // form's text.
    for (const [text, level] of [
      [exportColumns(), 0],
      ["", 1],
    ] as const) {
      const form = await open(text, { level, request });
      const shown = form.fieldGroups.find(({ title }) => title === "Hire Count Schema");
      // The section's first field is a table, which the general type of a group's fields doesn't
      // tell, hence the cast to rows of named fields.
      const rows = shown?.fields[0] as unknown as { rows: Record<"Name" | "Count", Field>[] };
      expect(rows.rows.map(({ Name, Count }) => [Name.value, Count.value])).toEqual([
        [models().GetUserMgr().GetGroupNameById("11"), 2],
        ["〈Unscheduled〉", 3],
      ]);
      expect(form.toTree().IsSubkeyExist("Hire Count Schema")).toBe(false);
    }
  });
});

describe("an interview", () => {
  // Opens a new interview form whose postings are already listed. With `missingColumn`, that
  // column is taken out of the scheme first, so the form opens without the field.
  async function openBlankForm(missingColumn = "") {
    const { model, open, exportColumns } = tryForms(practice, interviewRequestType, CWftInterview);
    const schemeColumns = tree(exportColumns());
    schemeColumns.RemoveValue("Interview Info", missingColumn);
    const form = await open(schemeColumns.toIni(), { isBlank: true });
    await model.fields["Interview Info"].JobPosting.loadMore();
    const info = model.fields["Interview Info"];
    // Builds the tree anew at each call, so a test can compare what would be saved before and
    // after a step.
    const saved = () => lines(form.toTree().ObtainSubkey("Interview Info"));
    // The first choice of the list is skipped, so `ids[0]` is the list's second entry.
    return { form, info, saved, ids: info.JobPosting.choices.slice(1).map(({ value }) => value as string) };
  }

  it("copies site, job and candidates of its posting; the candidate stays if the next posting also has this one", async () => {
    const { form, info, ids, saved } = await openBlankForm();
    expect(ids).toHaveLength(29);
    // Kept to compare by identity after the load. The form has to read its posting without
    // replacing this shared object or writing the loaded id into it, so its id must still be "0".
    const edited = postings().getCurrentPosting(true);
    info.JobPosting.input(ids[0]!);
    await form.isReadyToSave();
    expect([postings().getCurrentPosting() === edited, edited.nId], "the current posting of other screens").toEqual([
      true,
      "0",
    ]);
    const [first, second] = info.CandiID.choices as { value: string; text: string }[];
    expect(info.CandiID.choices).toHaveLength(2);
    // The candidate is set first and the posting right after it, so the candidate is already
    // chosen when the new posting's candidates arrive. The result tells whether that choice
    // survived.
    const chooseBoth = async (candidate: string, posting: string) => {
      info.CandiID.input(candidate);
      info.JobPosting.input(posting);
      await form.isReadyToSave();
      return info.CandiID.value;
    };
    // The second posting also has the first candidate, who stays chosen. It lacks the second
    // candidate, so the same steps with that one end in an empty value.
    expect(await chooseBoth(first!.value, ids[1]!)).toBe(first!.value);
    info.JobPosting.input(ids[0]!);
    await form.isReadyToSave();
    expect(await chooseBoth(second!.value, ids[1]!)).toBe("");
    // a cleared candidate isn't chosen again; only the latest of two choices counts
    info.JobPosting.input(ids[2]!);
    info.JobPosting.input(ids[0]!);
    await form.isReadyToSave();
    expect(info.CandiID.value).toBe("");
    info.CandiID.input(first!.value);
    // Texts are saved beside their ids: the posting's under "!JobPosting", the candidate's under
    // "Name" and the department's under "Dpt. Path". `arrayContaining` ignores the order and any
    // further lines.
    expect(saved()).toEqual(
      expect.arrayContaining([
        `JobPosting:QWORD=${ids[0]}`,
        "!JobPosting:STRING=大客户经理 36",
        `CandiID:QWORD=${first!.value}`,
        `Name:STRING=${first!.text}`,
        "Dpt. Path:STRING=恒远精密\\销售部",
        "JobPos:DWORD=6",
        "JobName:STRING=大客户经理 [S02]",
        "JobGrade:DWORD=8",
        "JobLevel:STRING=P12",
        "Precursor:QWORD=0",
      ]),
    );
  });

  it("offers the posting's candidates in a draft without a candidate, and changes nothing else", async () => {
    const { form, info, ids, saved } = await openBlankForm();
    info.JobPosting.input(ids[0]!);
    await form.isReadyToSave();
    // The department now differs from the posting's. If opening the draft copied the posting
    // again, this choice would be overwritten and the comparison below would fail.
    info.Department.input("12", "研发部");
    const draft = form.toTree().toIni();
    const [before, offered] = [saved(), info.CandiID.choices];
    const { open, model } = tryForms(practice, interviewRequestType, CWftInterview);
    const reopened = await open(draft);
    expect(model.fields["Interview Info"].CandiID.choices).toEqual(offered);
    // Loading the candidates must not count as an input by the user, so the reopened form is still
    // untouched.
    expect([lines(reopened.toTree().ObtainSubkey("Interview Info")), reopened.isTouched]).toEqual([before, false]);
  });

  it("has no grade in a draft without a job", async () => {
    const { form } = await openBlankForm();
    const { open, model } = tryForms(practice, interviewRequestType, CWftInterview);
    // The blank form is saved and opened again, so the grade is read back from a stored draft and
    // has to be empty there as well.
    await open(form.toTree().toIni());
    expect(model.fields["Interview Info"].JobGrade.text).toBe("");
  });

  it("restores the previous posting and the user's changes if the next posting can't be loaded", async () => {
    const { form, info, ids, saved } = await openBlankForm();
    info.JobPosting.input(ids[0]!);
    await form.isReadyToSave();
    // Two changes made after the load, a candidate and another department. A restore that merely
    // copied the previous posting again would lose them.
    info.CandiID.input(info.CandiID.choices[0]!.value as string);
    info.Department.input("12", "研发部");
    const before = saved();
    // From here on, loading a posting fails until the set is cleared. The single box text expected
    // below is the message about this failure.
    practice.server.refusedCalls.add(loadPosting);
    info.JobPosting.input(ids[1]!);
    await form.isReadyToSave();
    expect([saved(), practice.boxTexts.length]).toEqual([before, 1]);
    // a candidate who was chosen during the failed load isn't chosen for the next posting
    const [first, second] = info.CandiID.choices;
    // The load is still refused. The second candidate is chosen while it runs, and the failure
    // brings back the first one, who was chosen before it. The later successful load of `ids[0]`
    // must therefore find the first candidate.
    info.JobPosting.input(ids[1]!);
    info.CandiID.input(second!.value as string);
    await form.isReadyToSave();
    practice.server.refusedCalls.clear();
    info.JobPosting.input(ids[0]!);
    await form.isReadyToSave();
    expect(info.CandiID.value).toBe(first!.value);
  });

  it("ignores values of its posting if the form lacks their fields", async () => {
    const { form, info, ids, saved } = await openBlankForm("Site");
    info.JobPosting.input(ids[0]!);
    await form.isReadyToSave();
    // The absent site is still saved, but as 0 with an empty path instead of the posting's site.
    // "JobPos" shows that the remaining values are copied all the same.
    expect(saved()).toEqual(expect.arrayContaining(["JobPos:DWORD=6", "Site:DWORD=0", "Site Path:STRING="]));
  });

  it("copies grade and level from the posting if the job position is unknown", async () => {
    const { form, info, ids } = await openBlankForm();
    info.JobPosting.input(ids[0]!);
    await form.isReadyToSave();
    // Taken before the spy replaces it, so the mock can run the real load and change just its
    // result. Calling `postings().read` inside the mock would call the mock again without end.
    const load = postings().read;
    const gardenerJob = { nJobPos: 99, stJobName: "园丁", nJobGrade: 17, stJobLevel: "G1" };
    vi.spyOn(postings(), "read").mockImplementation(async (...loadArguments) => {
      const result = await load(...loadArguments);
      // A failed result has no value to change and is passed on as it is. In a successful one,
      // position 99 is unknown to the client, so name, grade and level can come only from the
      // posting.
      if (result.bOk) Object.assign(result.value, gardenerJob);
      return result;
    });
    info.JobPosting.input(ids[1]!);
    await form.isReadyToSave();
    expect([info.JobPos.text, info.JobGrade.text, info.JobLevel.text]).toEqual(["园丁", "Grade 17", "G1"]);
  });

  it("from an earlier version keeps all values except the precursor, and all digits of its ids", async () => {
    // The ids are larger than 2^53, where a JavaScript number loses digits: 9007199254740993 would
    // become 9007199254740992. The lines beginning with "~~" hold the shown texts under their
    // former names.
    const stored = `
      [Interview Info]
      Precursor:QWORD=9007199254740993
      JobPosting:QWORD=727415193600000123
      ~~Interview Info_JobPostingSaveRawValue:STRING=Gardener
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
      Appointment:QWORD=1709251200000000
      [Special Interviewer]
      01:DWORD=88
      ~~RawValue01:STRING=Old Tom`;
    const { open } = tryForms(practice, interviewRequestType, CWftInterview);
    const scheme = requestStoreOf(practice.server.company).schemes.find(
      ({ type }) => type === interviewRequestType.id,
    )!;
    const request = new CWorkFlow("7", tree(""));
    // The interviewer section looks for its steps under "Approver Path", so the scheme's steps are
    // copied there. The fixed "0" before the index gives two-digit names only for up to ten steps.
    for (const [index, { approverCode, args }] of scheme.steps.entries()) {
      request.cfgScheme.WriteString(`Approver Path\\0${index}`, "Def.", approverCode);
      if (args) request.cfgScheme.insertWithoutCopying(`Approver Path\\0${index}\\Args`, args);
    }
    const form = await open(stored, { request });
    const saved = form.toTree();
    // Two differences are expected: the precursor becomes 0, and the posting's text moves to
    // "!JobPosting". The pattern for the latter runs up to "=", so it also replaces the type. Both
    // sides are sorted, because the order of the lines doesn't matter.
    expect(lines(saved.ObtainSubkey("Interview Info")).sort()).toEqual(
      lines(tree(stored).ObtainSubkey("Interview Info"))
        .map((line) => line.replace(/^Precursor.*/, "Precursor:QWORD=0").replace(/^~~.*=/, "!JobPosting:STRING="))
        .sort(),
    );
    expect(lines(saved.ObtainSubkey("Special Interviewer"))).toEqual(
      expect.arrayContaining(["01:DWORD=88", "!ItemValue01:STRING=Old Tom"]),
    );
    expect(form.fieldGroups.map(({ title }) => title)).toEqual(["Interview Info", "Special Interviewer"]);
  });

  it("lists and saves its interviewers in the order of the steps, also with more than ten steps", async () => {
    const request = new CWorkFlow("7", tree(""));
    for (let step = 0; step < 12; step += 1) {
      const path = `Approver Path\\${String(step).padStart(2, "0")}`;
      // Each step has "S," in its arguments, but only the steps at 2 and 10 also have it as their
      // approver. Both are needed, so just these two get a field.
      request.cfgScheme.WriteString(path, "Def.", [2, 10].includes(step) ? "S," : "M,1");
      request.cfgScheme.WriteString(`${path}\\Args`, "Special Approver", "S,");
    }
    const { open } = tryForms(practice, interviewRequestType, CWftInterview);
    // The saved entries are needed too, since the section stays empty without them. As object
    // keys, "10" would come before "02", so this pair reveals a missing sort.
    const form = await open("[Special Interviewer]\n02:DWORD=1\n10:DWORD=2", { request });
    const fields = form.fieldGroups[0]!.fields as Field[];
    // Labels count from one: step 2 is "#3" and step 10 is "#11". The value is still saved under
    // the step's own key, "10".
    expect(fields.map(({ label }) => label)).toEqual(["Interviewer #3:", "Interviewer #11:"]);
    fields[1]!.input(5);
    expect(form.toTree().ReadDWord("Special Interviewer", "10")).toBe(5);
  });

  it('leaves a score unanswered until the user chooses one, which may be "Unknown"', async () => {
    const { open, model } = tryForms(practice, interviewRequestType, CWftInterview);
    const items = () => model.fields["Interview Record"] as unknown as Record<string, Field<number | null>>;
    const options = tree("Scoring Items:STRING_SET=态度");
    // The stored score is 0, which is also the value of the answer "Unknown". The form has to tell
    // a score nobody has chosen from a chosen 0.
    const record = "[Interview Record]\nRemarks:STRING=\n[Interview Record\\Scoring Items]\n态度:DWORD=0";
    let form = await open(record, { isBlank: true, options });
    const answers = [items()["Scoring Items\\态度"]!.text];
    // Each round saves and reopens the form, notes the text and then perhaps answers. Round one
    // notes "" and leaves it, round two notes "" and chooses 0, and round three notes "Unknown".
    // With the text of the blank form, that makes four entries.
    for (const answer of [null, 0, null]) {
      form = await open(form.toTree().toIni(), { options });
      const item = items()["Scoring Items\\态度"]!;
      answers.push(item.text);
      if (answer !== null) item.input(answer);
    }
    expect(answers).toEqual(["", "", "", "Unknown"]);
  });

  it("numbers its records without counting other steps, and averages the known scores", async () => {
    const { open, exportColumns } = tryForms(practice, interviewRequestType, CWftInterview);
    await open(exportColumns(), { editable: false });
    // This step has no interview record and must not raise the number. The record at level 2 is
    // the first, so the form at level 3 gets number 2, in its title and in its field names.
    await open("[Other]\na:STRING=", { editable: false, level: 1 });
    await open("[First Interview Record]\nMethod:DWORD=0\nSuitable Jobs:STRING=3,3", { editable: false, level: 2 });
    const form = await open(exportColumns(2), { level: 3, isBlank: true });
    const field = (name: string) => form.findField(`Interview Record2_${name}`) as Field;
    expect(form.fieldGroups.map(({ title }) => title)).toEqual([
      "Interview Record 2",
      "Scoring items",
      "Final Decision",
    ]);
    expect([field("Method").text, field("Scoring Items_态度").text, field("Score").value]).toEqual([
      "Face to face",
      "Unknown",
      0,
    ]);
    field("Scoring Items_态度").input(5);
    field("Scoring Items_沟通").input(4);
    // The average follows each input without a wait: (5 + 4) / 2 = 4.5.
    expect(field("Score").value).toBe(4.5);
    // Each input adds a job to the list. Duplicates stay, and the unknown id 99 is shown as
    // "〈Invalid〉" but is saved unchanged, which gives "3,99,3".
    for (const job of [3, 99, 3]) field("Suitable Jobs").input(job);
    expect((form.findField("nameSuitableJobsSaveRawValue") as Field).text).toBe("销售代表, 〈Invalid〉, 销售代表");
    const record = form.toTree().ObtainSubkey("Interview Record");
    expect([record.ReadString("", "Suitable Jobs"), record.ReadDWord("Scoring Items", "沟通")]).toEqual(["3,99,3", 4]);
  });
});

describe("a hire", () => {
  // Data of the linked interview. `openBlankForm` joins it with `job` into one "Interview Info"
  // section, and the tests expect its texts in the hire form.
  const info = {
    JobPosting: 5n,
    "!JobPosting": "Gardener",
    CandiID: 6n,
    Name: "Ann",
    Department: "11",
    "Dpt. Path": "Sales",
  };
  const job = { Site: 2, "Site Path": "Suzhou", JobPos: 3, JobName: "Seller", JobGrade: 1, JobLevel: "" };
  // Adds two approved interviews to the practice server, one with data and one without, and opens
  // a blank hire form that can link to either.
  async function openBlankForm(missingColumn = "") {
    const scheme = requestStoreOf(practice.server.company).schemes.find(
      ({ type }) => type === interviewRequestType.id,
    )!;
    // The checks and callbacks of the scheme are set aside while the samples are added, because
    // the samples are incomplete. The scheme object belongs to the server's store, so they have to
    // be put back before a form uses it.
    const { checkRequest, onSubmitted, onApproved } = scheme;
    Object.assign(scheme, { checkRequest: undefined, onSubmitted: undefined, onApproved: undefined });
    const seed = (form: object) =>
      requestStoreOf(practice.server.company).addSampleRequest({
        scheme,
        applicantId: 3,
        state: RequestState.approved,
        daysAgo: 1,
        form: form as never,
      }).id;
    const [id, empty] = [seed({ "Interview Info": { ...info, ...job } }), seed({})];
    Object.assign(scheme, { checkRequest, onSubmitted, onApproved });
    const { model, open, exportColumns } = tryForms(practice, hireRequestType, CWftHire);
    const schemeColumns = tree(exportColumns());
    schemeColumns.RemoveValue("Hire Info", missingColumn);
    const form = await open(schemeColumns.toIni(), { isBlank: true });
    return { form, id, empty, ...model.fields };
  }

  it("copies the linked interview and finds the manager; an interview without data changes nothing", async () => {
    const {
      form,
      id,
      empty,
      "Hire Info": hireInfo,
      "Interview Info": interviewInfo,
      "Job Info": job,
    } = await openBlankForm();
    // Reads the texts at the time of the call. The order matters: the manager is at index 4, which
    // the test replaces in `copied`.
    const shown = () =>
      [
        hireInfo.JobPosting,
        hireInfo.CandiID,
        hireInfo.Department,
        hireInfo.Site,
        hireInfo["!Manager"],
        job["Job Position"],
        interviewInfo.Score,
      ].map((field) => field.text);
    interviewInfo.Precursor.input(id);
    await form.isReadyToSave();
    const copied = ["Gardener", "Ann", "Sales", "Suzhou", models().GetUserMgr().GetUserNameById(2), "Seller", "0"];
    expect(shown()).toEqual(copied);
    // The manager depends on this field: user 2 for an ordinary hire in department "11", user 4 if
    // the new employee becomes a manager. The change is visible at once, without a wait.
    hireInfo["As Manager"].input(true);
    copied[4] = models().GetUserMgr().GetUserNameById(4);
    expect(shown()).toEqual(copied);
    // The linked request can't be loaded from here to the end of the test, so both later choices
    // of `empty` fail and the form returns to the first interview.
    practice.server.refusedCalls.add("POST /KVB/GEN/WFE/Get");
    interviewInfo.Precursor.input(empty);
    await form.isReadyToSave();
    expect([interviewInfo.Precursor.value, shown(), practice.boxTexts.length]).toEqual([id, copied, 1]);
    expect(form.toTree().ReadString("Hire Info", "!Manager")).toBe(copied[4]);
    // "as manager" was changed during the failed load: the restored department's manager is found again
    interviewInfo.Precursor.input(empty);
    // Set before the wait, so it changes while the load is still running. The restore has to keep
    // this newer input, and the manager goes back from user 4 to user 2.
    hireInfo["As Manager"].input(false);
    await form.isReadyToSave();
    copied[4] = models().GetUserMgr().GetUserNameById(2);
    expect(shown()).toEqual(copied);
  });

  it("ignores values of the interview if the form lacks their fields", async () => {
    const { form, id, "Interview Info": interviewInfo } = await openBlankForm("Site");
    interviewInfo.Precursor.input(id);
    await form.isReadyToSave();
    const sent = form.toTree().ObtainSubkey("Hire Info");
    // The name is copied, while the missing site keeps 0 and an empty text instead of the
    // interview's 2 and "Suzhou".
    expect([sent.ReadString("", "Name"), sent.ReadDWord("", "Site"), sent.ReadString("", "!Site")]).toEqual([
      ...["Ann", 0, ""],
    ]);
  });

  it("keeps all decimals of the salary", async () => {
    const { model, open, exportColumns } = tryForms(practice, hireRequestType, CWftHire);
    const form = await open(exportColumns(), { isBlank: true });
    const { Salary } = model.fields["Job Info"];
    // Typed as text, so that both directions are covered: the parsed number is saved with all four
    // decimals, and the field's text isn't rounded to two.
    asFormField(Salary).typeText("1234.5678");
    expect([Salary.text, form.toTree().ReadDouble("Job Info", "Salary")]).toEqual(["1234.5678", 1234.5678]);
  });

  it("has unanswered fields if the server has created the draft for an uploaded file", async () => {
    const { model, open, exportColumns } = tryForms(practice, hireRequestType, CWftHire);
    const status = () => model.fields["Hire Info"].Status;
    const request = new CWorkFlow("7", tree(""));
    request.cfgScheme.WriteDWord("Additional Fields", "*Days", 0);
    // `typeof form` is used only as a type, so it may name the constant that the next line
    // declares.
    const days = (of: typeof form) => of.findField("Additional Fields_*Days") as Field;
    // Opened without `isBlank`, since the draft already exists and holds just the columns' initial
    // values. The status must count as unanswered all the same, which makes `check()` fail.
    const form = await open(`${exportColumns()}\n[Additional Fields]\n*Days:DWORD=0`, { request });
    expect([status().value, days(form).value, form.check()]).toEqual([null, 0, false]);
    // A chosen 0 is an answer and must survive saving and reopening, unlike the initial value
    // above, which was read as null.
    status().input(0);
    const reopened = await open(form.toTree().toIni(), { request });
    expect([status().value, days(reopened).value]).toEqual([0, 0]);
  });
});
