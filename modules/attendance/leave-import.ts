/** Creates and submits a leave request for each row of a CSV file. Only desktop pages offer it. */
import { lpk, models, type Result, ShowError } from "#client";
import { CConfig, CSV, GetMinutes, GetUTCSecond, withNumber } from "#records";
import { DisplayDayByMinutes } from "./durations.ts";
import { managers } from "./managers.ts";

/** Stops the import at a row. The requests of the rows before it have been submitted. */
class RowError extends Error {
  readonly errorKey: string;
  readonly failure: { stErrId: string; stErrMsg: string };

  constructor(errorKey: string, failure = { stErrId: "", stErrMsg: "" }) {
    super(errorKey);
    this.errorKey = errorKey;
    this.failure = failure;
  }
}

async function valueOrThrow<V>(response: Promise<Result<V>>, errorKey: string): Promise<V> {
  const result = await response;
  if (!result.bOk) throw new RowError(errorKey, result);
  return result.value;
}

async function findEmployee(number: string) {
  const users = models().GetUserMgr();
  const user = users.GetMiniUser(null, number);
  const result = user && (await users.GetUserForTempUse({ nId: user.nId }));
  if (!user || !result?.bOk) throw new RowError("err.basic.user.loadcfg", { stErrId: number, stErrMsg: "" });
  const { iSchd } = managers().GetExtUserMgr().CreateTempUseExtUser(result.value);
  return { ...user, dayLength: managers().GetSchdRuleMgr().dayLength(iSchd._nSchdRule) };
}

/** Creates the form of a leave request. Its values have the names of earlier clients, which the server expects in an import. */
async function createForm(cells: readonly string[]): Promise<CConfig> {
  const [number = "", type = "", beginDay = "", begin = "", endDay = "", end = "", reason = ""] = cells;
  const person = await findEmployee(number);
  const { stName } = await valueOrThrow(managers().GetVaTypeMgr().GetVaTypeById(type), "hr_am.err.set.vat.loadcfg");
  const [BeginDay, EndDay] = [beginDay, endDay].map((day) => String(GetUTCSecond(day))) as [string, string];
  const [BeginOffset, EndOffset] = [GetMinutes(begin), GetMinutes(end)];
  const span = { UID: person.nId, BeginDay, BeginOffset, EndDay, EndOffset, nHDayOpt: 0 };
  const minutes = await valueOrThrow(managers().GetSchdRuleMgr().CalcWorkingDuration(span), "err.wfe.reset");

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

async function submitRow(cells: readonly string[]): Promise<void> {
  const cfgFormData = await createForm(cells);
  const requests = models().GetWorkFlowMgr();
  const request = requests.GetCurWf(true);
  await valueOrThrow(requests.CreateWorkFlow({ nWfsID: Number(cells[7]) }), "err.wfe.reset");
  await valueOrThrow(requests.SubmitWorkFlow({ nWfID: request.stId, cfgFormData }), "err.wfe.reset");
}

/** The first row has the titles. Columns: employee number, vacation type, first day, begin, last day, end, reason, scheme. */
export async function importLeave(table: string): Promise<void> {
  for (const [index, cells] of CSV.Import(table).entries()) {
    if (index === 0) continue;
    try {
      await submitRow(cells);
    } catch (error) {
      if (!(error instanceof RowError)) throw error;
      const { stErrId, stErrMsg } = error.failure;
      const row = ` (Row Number : ${index + 1})`;
      ShowError(lpk("Error"), [lpk(error.errorKey), lpk(stErrId) + row, stErrMsg].join("<br/>"));
      return;
    }
  }
}

export function BatchCreateLeaveWft(): void {
  const input = Object.assign(document.createElement("input"), { type: "file", accept: ".csv,text/csv" });
  input.addEventListener("change", async () => {
    const [file] = input.files ?? [];
    if (file) await importLeave(await file.text());
  });
  input.click();
}
