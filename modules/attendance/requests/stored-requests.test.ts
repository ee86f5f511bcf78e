/** Saved requests of this and earlier versions: third-party code can read them, and they are saved in the current format. */
import { beforeAll, describe, expect, it } from "vitest";
import { CConfig } from "#records";
import { lines, startPractice, tree, tryForms } from "../for-tests/start-practice.ts";
import { dayRequestTestCases, fridayMicroseconds } from "../for-tests/stored-days.ts";
import { sheetRequestTestCases } from "../for-tests/stored-sheets.ts";
import { CWftChangeVacation } from "./adjustment/model.ts";
import { attendanceRequestTypes } from "./all.ts";
import { CWftLeave } from "./leave.ts";
import { CWftOT } from "./overtime.ts";

beforeAll(async () => {
  await startPractice();
});

/**
 * The models have different getters, so the tests call them by name. This interface names the one
 * method that the tests need from all of them.
 */
interface Readable {
  exportSection(name: string, tree: CConfig): void;
}
// Both groups are merged into one object, so a test case name must be unique across them: a sheet
// case would replace a day case of the same name.
describe.each(Object.entries({ ...dayRequestTestCases, ...sheetRequestTestCases }))(
  "a stored request: %s",
  (_, { model, currentIni, olderIni, expectedResults, expectedOlderResults, toExpectedOlderLine }) => {
    // The older sample is expected to give the same results as the current one, except for the
    // getters that expectedOlderResults overrides.
    it.each([
      ["the current", currentIni, expectedResults],
      ["an earlier", olderIni, { ...expectedResults, ...expectedOlderResults }],
    ])("of %s version", (_, text, expected) => {
      // Results are collected under their getter names, so a failed comparison shows which getter
      // differs.
      const read = new model(tree(text)) as Readable & Record<string, () => unknown>;
      expect(Object.fromEntries(Object.keys(expected).map((getter) => [getter, read[getter]!()]))).toEqual(expected);
      // The target is the current sample in both runs: a request read from the older format must
      // also be written in the current one.
      const [written, now] = [new CConfig(), tree(currentIni)];
      for (const section of now.listSubkeyNames(false)) read.exportSection(section, written);
      // earlier clients saved HR's duration only as a text
      if (text === olderIni && now.IsSubkeyExist("HR Confirm")) now.WriteString("HR Confirm", "!HRCDuration", "0");
      // Where the older sample can't supply a current value, the test case rewrites the expected
      // lines. Cases without toExpectedOlderLine must match exactly.
      const wanted = text === olderIni && toExpectedOlderLine ? lines(now).map(toExpectedOlderLine) : lines(now);
      // Both sides are sorted because the order of sections and values doesn't matter.
      expect(lines(written).sort()).toEqual(wanted.sort());
    });
  },
);

it("third-party code reads empty values from an adjustment without sections", () => {
  // The model is made without a tree, so there are no sections to read from. Text getters give ""
  // and the numeric one gives 0 instead of throwing.
  const none = new CWftChangeVacation();
  const read = [none.GetVacationRollInAdj(), none.GetLeaveInfoAdjBeginOffset(), none.GetLeaveInfoAdjEndOffset()];
  expect([...read, none.GetVacationAdj()]).toEqual(["", "", "", 0]);
});

it("third-party code can read HR's confirmation of a leave", () => {
  // The saved result holds two numbers, "450,8", and nAdjResultValue is the first one.
  const { iHRConfirm } = new CWftLeave(tree("[HR Confirm]\nAdj. Mintues:DWORD=-30\n!AdjResult:STRING=450,8"));
  expect([iHRConfirm.nAdjMintues, iHRConfirm.nAdjResultValue]).toEqual([-30, 450]);
});

it("third-party code can set the values of a section", () => {
  // The two confirmation sections are present from the start, so that the model has steps whose
  // values can be replaced.
  const steps = tree("[Manager Confirm]\nDate:QWORD=0\n[HR Confirm]\nAdj. Mintues:DWORD=0");
  const [model, form] = [new CWftOT(steps), new CConfig()];
  // Times go in as texts and are saved as minutes: "18:30" becomes 18 × 60 + 30 = 1110 and "24:00"
  // becomes 1440. Their difference is the 330 minutes of the request.
  const day = { stDate: "2024-03-01", nBeginOffset: "18:30", nEndOffset: "24:00" };
  model.ResetOTInfo({
    nEmployee: 2,
    stEmployeeSaveRawValue: "Name",
    stDptSaveRawValue: "Department",
    nOTType: 1,
    ...day,
    stDurationSRV: 330,
  });
  // All three exports write into the same form, so it ends up with one section per step.
  model.ExportOTInfo(form);
  model.ResetManagerConfirm({ ...day, stDurationSRV: 300 });
  model.ExportManagerConfirm(form);
  // HR takes 30 minutes from the manager's 300, which leaves the 270 expected below.
  model.ResetHRConfirm({ nAdjMintues: -30, stDurationSRV: 270 });
  model.ExportHRConfirm(form);
  const { nDurationSV, stDurationSVTxt } = model.iManagerConfirm;
  expect([nDurationSV, stDurationSVTxt]).toEqual([300, "5 hours"]);
  expect(lines(form).sort()).toEqual(
    lines(
      tree(`[OT Info]
        OT Type:DWORD=1
        Employee:DWORD=2
        !Employee:STRING=Name
        !Dpt:STRING=Department
        Date:QWORD=${fridayMicroseconds}
        Begin Offset:DWORD=1110
        End Offset:DWORD=1440
        !Duration:STRING=330
        [Manager Confirm]
        Date:QWORD=${fridayMicroseconds}
        Begin Offset:DWORD=1110
        End Offset:DWORD=1440
        !MCDuration:STRING=300
        [HR Confirm]
        Adj. Mintues:DWORD=-30
        !HRCDuration:STRING=270`),
    ).sort(),
  );
});

// a vacation adjustment shows today's balance in a draft, so it has its own test
const { "vacation adjustment": _, ...sheets } = sheetRequestTestCases;

it.each(Object.entries({ ...dayRequestTestCases, ...sheets }))(
  "a draft that is opened and saved without changes stays the same: %s",
  async (name, { model, currentIni }) => {
    // Each case starts its own practice environment, so nothing a previous case changed can affect
    // the comparison.
    const practice = await startPractice(4);
    const type = attendanceRequestTypes.find((one) => one.model === model)!;
    const isDaySheet = ["floating attendance", "free statistics"].includes(name);
    // these types replace the stored department and site by the applicant's current ones
    const stored = isDaySheet
      ? currentIni.replace("Department then", "恒远精密").replace("Site then", "苏州")
      : currentIni;
    const form = await tryForms(practice, type, model).open(stored, isDaySheet ? { options: new CConfig() } : {});
    // The stored text is parsed and listed in the same way as the form's output, so differences in
    // layout or order don't count, but an added, lost or altered value does.
    expect(lines(form.toTree()).sort()).toEqual(lines(tree(stored)).sort());
  },
);
