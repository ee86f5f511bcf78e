/** An end time that the form has cleared is still unanswered when the draft is opened again, and the duration is still empty. */
import { expect, it } from "vitest";
import { startPractice, tryForms } from "../for-tests/start-practice.ts";
import { CWftLeave, leaveRequestType } from "./leave.ts";
import { CWftOT, overtimeRequestType } from "./overtime.ts";
import { CWftTravel, travelRequestType } from "./travel.ts";

const friday = 1_709_251_200_000_000;
const oneDay = `Begin Day:QWORD=${friday}\nBegin Offset:DWORD=540\nEnd Day:QWORD=${friday}\nEnd Offset:DWORD=1080`;

it.each([
  {
    type: leaveRequestType,
    model: CWftLeave,
    section: "Leave Info",
    stored: `${oneDay}\nVacation Type:DWORD=1\n!Duration:STRING=480,8`,
  },
  { type: travelRequestType, model: CWftTravel, section: "Travel Info", stored: `${oneDay}\n!Duration:STRING=540` },
  {
    type: overtimeRequestType,
    model: CWftOT,
    section: "OT Info",
    stored: `Date:QWORD=${friday}\nBegin Offset:DWORD=540\nEnd Offset:DWORD=1080\nOT Type:DWORD=1\n!Duration:STRING=540`,
  },
])("$section", async ({ type, model, section, stored }) => {
  const practice = await startPractice();
  const forms = tryForms(practice, type, model as new () => CWftLeave);
  const times = () => (forms.model.fields as unknown as Record<string, CWftLeave["fields"]["Leave Info"]>)[section]!;
  const draft = await forms.open(`[${section}]\nEmployee:DWORD=1\n!Dpt:STRING=D\n${stored}`);
  times()["Begin Offset"].input(1140);
  if (section === "OT Info") times()["End Offset"].input(null);
  await draft.isReadyToSave();
  expect(times()["End Offset"].value).toBeNull();
  const saved = draft.toTree();
  expect(saved.ReadDWord(section, "End Offset")).toBe(0);
  const reopened = await forms.open(saved.toIni());
  expect([times()["End Offset"].value, times()["!Duration"].value]).toEqual([null, null]);
  expect([reopened.check(), reopened.focused?.name.endsWith("End Offset")]).toEqual([false, true]);
});

it("an optional end time of a trip without days is still unanswered when the draft is opened again", async () => {
  const forms = tryForms(await startPractice(), travelRequestType, CWftTravel);
  const end = () => forms.model.fields["Travel Info"]["End Offset"];
  const draft = await forms.open(forms.exportColumns(), { isBlank: true });
  end().input(null);
  await forms.open(draft.toTree().toIni());
  expect(end().value).toBeNull();
});
