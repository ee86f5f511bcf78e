/** The sheet of overtime for several employees, and what other code reads of it. */
import { lpk } from "#client";
import {
  choice,
  codecs,
  date,
  type Field,
  type FieldType,
  type Form,
  type FormContext,
  fieldSet,
  fieldType,
  formModel,
  languageChoices,
  rowList,
  textArea,
  timeOfDay,
  user,
} from "#forms";
import { CConfig, FormatTimeByOffsetMinutes, GetMinutes, GetUTCSecond, ToFixedStr } from "#records";
import { DisplayDayByMinutes } from "../durations.ts";
import { requestTypes } from "../request-types.ts";
import { precursor } from "./applicant.ts";
import type { Duration } from "./duration-field.ts";
import { mealAllowance, presenceType } from "./meal-and-presence.ts";

const cell = (title: number) => ["hr_am.bot.sh.grid", title, ":"] as const;

/** As it was counted when the request was saved. */
const countedThen = (minutes: number): string => ToFixedStr(minutes / 60, { bAuto: true }) + lpk("hr_am.unit.Hours");

const duration: FieldType<Field<Duration | null>> = fieldType(
  {
    control: "text",
    read(tree, name) {
      const minutes = codecs.dword.read(tree, name);
      return minutes === null ? null : { minutes, dayLength: 0, text: countedThen(minutes) };
    },
    write: (tree, name, value) => tree.WriteDWord("", name, value?.minutes ?? 0),
    show: ({ minutes, text }) => text ?? DisplayDayByMinutes(minutes),
  },
  cell(3),
  { readOnly: true },
);

const always = {
  Employee: user(cell(0), { required: true, savedText: false }),
  "Begin Offset": timeOfDay(cell(1), { required: true }),
  "End Offset": timeOfDay(cell(2), { required: true }),
  Duration: duration,
  "OT Type": choice("dword", cell(4), { required: true, choices: () => languageChoices("hr_am.ot.type_list", 3) }),
};
const ifUsed = {
  "MA Type": mealAllowance(cell(5), {}),
  "Present Type": presenceType(cell(6), {}),
  Remarks: textArea(cell(7)),
};
type Cells = typeof always & typeof ifUsed;

/** The scheme names the column, or a stored line has it. */
function isUsed(sheet: CConfig, name: string): boolean {
  return sheet.IsValueExist("", name) || sheet.GetAllSubkeys(false).some((line) => sheet.IsValueExist(line, name));
}
const sheetOf = (at?: FormContext): CConfig => at?.trees.at(-1)?.ObtainSubkeyIfExist("OT Sheet") ?? new CConfig();
/** All lines have the same times. */
export const hasCommonTimes = (at?: FormContext): boolean => at?.options.ReadBool("", "Lock OT Time") ?? false;

function cellsAt(at?: FormContext): Cells {
  const used = Object.entries(ifUsed).filter(([name]) => !at || isUsed(sheetOf(at), name));
  return { ...always, ...Object.fromEntries(used) } as Cells;
}

const sectionsAt = (at?: FormContext) => ({
  "OT Info": fieldSet("hr_am.bot.OT Info", {
    Precursor: precursor(requestTypes.nBatchOtWftId),
    Date: date("hr_am.ot.Date:", { required: true }),
    Reason: textArea("hr_am.ot.Reason:", { required: true, optionalColumn: true }),
  }),
  "OT Sheet": fieldSet("hr_am.bot.OT Sheet", {
    Grid: rowList(cellsAt(at), {
      name: "OTSheet_Grid",
      allColumns: true,
      keepsColumns: "withoutRows",
      grows: ["Employee"],
      // times that all lines have in common say nothing about one
      countsBy: [
        "Employee",
        "OT Type",
        "MA Type",
        "Present Type",
        ...(hasCommonTimes(at) ? [] : (["Begin Offset", "End Offset"] as const)),
      ],
      summary: { title: "Employee", amount: ["Duration"] },
    }),
  }),
});
export type BatchForm = Form<ReturnType<typeof sectionsAt>>;
export type Row = BatchForm["fields"]["OT Sheet"]["Grid"]["rows"][number];

/** A line as other code knows it. */
interface RowRecord {
  ID?: string;
  Employee: number;
  BeginOffset: string;
  EndOffset: string;
  OTType: number;
  MAType: number;
  PresentType: string;
  Remarks: string;
  Duration: number;
  DurationDisValue: string;
}

const rowId = (index: number): string => String(index).padStart(4, "0");
const recordOf = (line: Row, index: number): RowRecord => ({
  ID: rowId(index),
  Employee: line.Employee.value ?? 0,
  BeginOffset: FormatTimeByOffsetMinutes(line["Begin Offset"].value ?? 0),
  EndOffset: FormatTimeByOffsetMinutes(line["End Offset"].value ?? 0),
  OTType: line["OT Type"].value ?? 0,
  MAType: line["MA Type"]?.value ?? 0,
  PresentType: line["Present Type"]?.value ?? "",
  Remarks: line.Remarks?.value ?? "",
  Duration: line.Duration.value?.minutes ?? 0,
  DurationDisValue: line.Duration.text,
});

export class CWftBatchOtInfo extends formModel(sectionsAt) {
  constructor(form?: CConfig) {
    super(form);
    const reset = this.ResetOTSheet;
    const ResetOTSheet = ({ giData = [] }: { giData?: RowRecord[] }) => reset({ cfgOTSheet: this.treeOf(giData) });
    Object.assign(this, { ResetOTSheet });
  }
  /** Every line that other code gives is sent, also one with gaps; without lines, the columns. */
  private treeOf(given: readonly RowRecord[]): CConfig {
    const sheet = new CConfig();
    if (given.length === 0) return this.contextOf("OT Sheet").tree?.Export("", false) ?? sheet;
    const { bMAType, bPresentType, bRemarks } = this.iOTSheetUseCol;
    given.forEach((line, index) => {
      const tree = sheet.GainSubkey(rowId(index));
      tree.WriteDWord("", "Employee", line.Employee);
      tree.WriteDWord("", "Begin Offset", GetMinutes(line.BeginOffset));
      tree.WriteDWord("", "End Offset", GetMinutes(line.EndOffset));
      tree.WriteDWord("", "Duration", line.Duration);
      tree.WriteDWord("", "OT Type", line.OTType);
      if (bMAType) tree.WriteDWord("", "MA Type", line.MAType);
      if (bPresentType) tree.WriteString("", "Present Type", line.PresentType);
      if (bRemarks) tree.WriteString("", "Remarks", line.Remarks);
    });
    return sheet;
  }
  private get sheet() {
    return this.fields["OT Sheet"].Grid;
  }
  GetDate = () => {
    const day = this.fields["OT Info"].Date.value;
    return day === "" ? "0" : String(GetUTCSecond(day));
  };
  GetReason = () => this.fields["OT Info"].Reason.value;
  GetOTSheetInfo = () => this.sheet.filled.map(recordOf);
  private readonly uses = (name: string) =>
    isUsed(this.contextOf("OT Sheet").tree ?? this.columnsOf("OT Sheet") ?? new CConfig(), name);
  IsOTSheetUseMAType = () => this.uses("MA Type");
  IsOTSheetUsePresentType = () => this.uses("Present Type");
  IsOTSheetUseRemarks = () => this.uses("Remarks");
  get iOTSheetUseCol() {
    const [bMAType, bPresentType, bRemarks] = Object.keys(ifUsed).map(this.uses);
    return { bMAType, bPresentType, bRemarks };
  }

  override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
    if (record === "iOTSheet" && property === "giData") return this.GetOTSheetInfo() as T;
    return super._ReadProperty(record, property, otherwise);
  }
}
