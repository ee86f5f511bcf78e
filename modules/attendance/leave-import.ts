/** Files leave requests from a table, row by row. Only desktop pages offer it. */
import { type Result, lpk, models, ShowError } from "#client";
import { CConfig, CSV, GetMinutes, GetUTCSecond, withNumber } from "#records";
import { DisplayDayByMinutes } from "./durations.ts";
import { managers } from "./managers.ts";

/** What stops the import: all rows before it are filed. */
class RowError extends Error {
  readonly operation: string;
  readonly failure: { stErrId: string; stErrMsg: string };

  constructor(operation: string, failure = { stErrId: "", stErrMsg: "" }) {
    super(operation);
    this.operation = operation;
    this.failure = failure;
  }
}

async function must<V>(answer: Promise<Result<V>>, operation: string): Promise<V> {
  const outcome = await answer;
  if (!outcome.bOk) throw new RowError(operation, outcome);
  return outcome.value;
}

async function personOf(number: string) {
  const users = models().GetUserMgr();
  const user = users.GetMiniUser(null, number);
  const answer = user && (await users.GetUserForTempUse({ nId: user.nId }));
  if (!user || !answer?.bOk) throw new RowError("err.basic.user.loadcfg", { stErrId: number, stErrMsg: "" });
  const { iSchd } = managers().GetExtUserMgr().CreateTempUseExtUser(answer.value);
  return { ...user, dayLength: managers().GetSchdRuleMgr().dayLength(iSchd._nSchdRule) };
}

/** The values have the names that the server's import knows. */
async function formOf(cells: readonly string[]): Promise<CConfig> {
  const [number = "", type = "", beginDay = "", begin = "", endDay = "", end = "", reason = ""] = cells;
  const person = await personOf(number);
  const { stName } = await must(managers().GetVaTypeMgr().GetVaTypeById(type), "hr_am.err.set.vat.loadcfg");
  const [BeginDay, EndDay] = [beginDay, endDay].map((day) => String(GetUTCSecond(day))) as [string, string];
  const [BeginOffset, EndOffset] = [GetMinutes(begin), GetMinutes(end)];
  const span = { UID: person.nId, BeginDay, BeginOffset, EndDay, EndOffset, nHDayOpt: 0 };
  const minutes = await must(managers().GetSchdRuleMgr().CalcWorkingDuration(span), "err.wfe.reset");

  const form = new CConfig();
  const text = (name: string, value: string) => form.WriteString("Leave Info", name, value);
  form.WriteQWord("Leave Info", "Precursor", "0");
  text("~Leave Info_PrecursorSaveRawValue", lpk("<None>"));
  form.WriteDWord("Leave Info", "Employee", person.nId);
  text("~Leave Info_EmployeeSaveRawValue", withNumber(person.stName, person.stNumber));
  text("~UserDptSaveRawValue", person.stDptPath);
  form.WriteDWord("Leave Info", "~LeaveInfo_LeaveDurationSaveValue", minutes);
  text("~LeaveDurationSaveRawValue", DisplayDayByMinutes(minutes, person.dayLength));
  form.WriteQWord("Leave Info", "Begin Day", BeginDay);
  text("~Leave Info_Begin DaySaveRawValue", beginDay);
  form.WriteDWord("Leave Info", "Begin Offset", BeginOffset);
  text("~Begin OffsetSaveRawValue", begin);
  form.WriteQWord("Leave Info", "End Day", EndDay);
  text("~Leave Info_End DaySaveRawValue", endDay);
  form.WriteDWord("Leave Info", "End Offset", EndOffset);
  text("~End OffsetSaveRawValue", end);
  form.WriteDWord("Leave Info", "Vacation Type", type);
  text("~Leave Info_Vacation TypeSaveRawValue", stName);
  text("Reason", reason);
  form.WriteString("", "Remarks", "ETL");
  return form;
}

async function file(cells: readonly string[]): Promise<void> {
  const cfgFormData = await formOf(cells);
  const requests = models().GetWorkFlowMgr();
  const request = requests.GetCurWf(true);
  await must(requests.CreateWorkFlow({ nWfsID: Number(cells[7]) }), "err.wfe.reset");
  await must(requests.SubmitWorkFlow({ nWfID: request.stId, cfgFormData }), "err.wfe.reset");
}

/** Employee number, vacation type, first day, begin, last day, end, reason, scheme; the first row holds the titles. */
export async function importLeave(table: string): Promise<void> {
  for (const [index, cells] of CSV.Import(table).entries()) {
    if (index === 0) continue;
    try {
      await file(cells);
    } catch (error) {
      if (!(error instanceof RowError)) throw error;
      const { stErrId, stErrMsg } = error.failure;
      const row = ` (Row Number : ${index + 1})`;
      ShowError(lpk("Error"), [lpk(error.operation), lpk(stErrId) + row, stErrMsg].join("<br/>"));
      return;
    }
  }
}

export function BatchCreateLeaveWft(): void {
  const pick = Object.assign(document.createElement("input"), { type: "file", accept: ".csv,text/csv" });
  pick.addEventListener("change", async () => {
    const [chosen] = pick.files ?? [];
    if (chosen) await importLeave(await chosen.text());
  });
  pick.click();
}
