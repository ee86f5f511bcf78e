/** The rows of batch overtime, and the model for third-party code. */
import { lpk } from "#client";
import {
  choice,
  codecs,
  date,
  defineFormModel,
  type Field,
  type FieldType,
  type Form,
  type FormContext,
  fieldSet,
  makeChoicesFromTexts,
  makeFieldType,
  rowList,
  textArea,
  timeOfDay,
  userField,
  withSetup,
} from "#forms";
import { bool, CConfig, dayToMicroseconds, FormatTimeByOffsetMinutes, GetMinutes, ToFixedStr } from "#records";
import { formatMinutesAsDays } from "../durations.ts";
import { requestTypeIds } from "../request-types.ts";
import { makePrecursorField } from "./applicant.ts";
import type { Duration } from "./duration-field.ts";
import { makeMealAllowanceField, makePresenceTypeField } from "./meal-and-presence.ts";

/**
 * Builds the label key of a column from its position in the list of grid titles. The cell types
 * below use 0 to 7, so a changed index gives a column another column's title.
 */
const columnLabelKeyOf = (titleIndex: number) => ["hr_am.bot.sh.grid", titleIndex, ":"] as const;

/** The text of a saved duration: "1.5Hours". A duration that the form has computed is shown as "1.5 hours". */
const formatSavedDuration = (minutes: number): string =>
  ToFixedStr(minutes / 60, { bAuto: true }) + lpk("hr_am.unit.Hours");

/**
 * A value that was read carries its own text, and a computed one doesn't, so `show` formats the
 * latter itself. The cell is read-only: its value comes from the store or from the computation.
 */
const rowDurationField: FieldType<Field<Duration | null>> = makeFieldType(
  {
    control: "text",
    // Keeps a missing value as null, apart from a saved 0. For 90 it returns 90 minutes with the
    // text for 1.5.
    read(tree, name) {
      const storedMinutes = codecs.dword.read(tree, name);
      return storedMinutes === null
        ? null
        : { minutes: storedMinutes, dayLength: 0, text: formatSavedDuration(storedMinutes) };
    },
    // Null is written as 0, so a duration that was missing on saving is read back as 0 minutes,
    // not as null.
    write: (tree, name, value) => tree.WriteDWord("", name, value?.minutes ?? 0),
    show: ({ minutes, text }) => text ?? formatMinutesAsDays(minutes),
  },
  columnLabelKeyOf(3),
  { readOnly: true },
);

/** A time of day. In a saved row, a missing one means 00:00. */
const makeTimeField = (titleIndex: number) =>
  withSetup(timeOfDay(columnLabelKeyOf(titleIndex), { required: true }), (field, { isBlank }) => {
    // Fills in null only. In a blank form the time must stay null, or the required check would
    // accept 00:00 without any input, and a new row wouldn't take the common time from the first
    // row.
    if (!isBlank) field.value ??= 0;
  });

/**
 * Columns that exist in every sheet. The order of the keys is also the order of the cells in a
 * row, with the optional ones after them.
 */
const requiredCellTypes = {
  Employee: userField(columnLabelKeyOf(0), { required: true, savedText: false }),
  "Begin Offset": makeTimeField(1),
  "End Offset": makeTimeField(2),
  Duration: rowDurationField,
  "OT Type": choice("dword", columnLabelKeyOf(4), {
    required: true,
    // A function, so the texts are looked up when the choices are needed and not when the module
    // loads.
    choices: () => makeChoicesFromTexts("hr_am.ot.type_list", 3),
  }),
};
/**
 * Columns that a sheet has only if its tree contains them. `iOTSheetUseCol` assigns its flags by
 * the order of these keys, so change both together.
 */
const optionalCellTypes = {
  "MA Type": makeMealAllowanceField(columnLabelKeyOf(5), {}),
  "Present Type": makePresenceTypeField(columnLabelKeyOf(6), {}),
  Remarks: textArea(columnLabelKeyOf(7)),
};
/**
 * Claims that the optional cells exist. At run time they may be absent, which is why code that
 * reads rows uses `?.` on them.
 */
type OvertimeCellTypes = typeof requiredCellTypes & typeof optionalCellTypes;

/** True if the scheme has the column, or a saved row has a value in it. */
function hasColumn(sheet: CConfig, name: string): boolean {
  // One row is enough: if only 0000 has a presence type, 0001 gets an empty cell for it too.
  return sheet.IsValueExist("", name) || sheet.listSubkeyNames(false).some((row) => sheet.IsValueExist(row, name));
}
/**
 * Reads the last tree of the form. Without a context or a tree, the result is an empty one, in
 * which no optional column is found.
 */
const overtimeSheetTreeOf = (context?: FormContext): CConfig =>
  context?.trees.at(-1)?.getSubkeyOrEmpty("OT Sheet") ?? new CConfig();
/** True if all rows have the same begin and end time. */
export const hasSameTimesInAllRows = (context?: FormContext): boolean =>
  context !== undefined && bool.readAt(context.options, "", "Lock OT Time");

function makeCellTypes(context?: FormContext): OvertimeCellTypes {
  // Without a context there is no tree to consult, so all optional columns are kept.
  const usedOptionalCellTypes = Object.entries(optionalCellTypes).filter(
    ([name]) => !context || hasColumn(overtimeSheetTreeOf(context), name),
  );
  // The cast hides that optional cells may have been filtered out.
  return { ...requiredCellTypes, ...Object.fromEntries(usedOptionalCellTypes) } as OvertimeCellTypes;
}

/**
 * Builds the sections for one form, since the columns and the cells that make a row count depend
 * on its trees and options. With "Lock OT Time", times are left out of `countsBy`: they are copied
 * to the empty last row too, which would otherwise count as filled and be checked for an employee.
 */
const makeFormSections = (context?: FormContext) => ({
  "OT Info": fieldSet("hr_am.bot.OT Info", {
    Precursor: makePrecursorField(requestTypeIds.nBatchOtWftId),
    Date: date("hr_am.ot.Date:", { required: true }),
    Reason: textArea("hr_am.ot.Reason:", { required: true, optionalColumn: true }),
  }),
  "OT Sheet": fieldSet("hr_am.bot.OT Sheet", {
    Grid: rowList(makeCellTypes(context), {
      name: "OTSheet_Grid",
      allColumns: true,
      keepsColumns: "withoutRows",
      grows: ["Employee"],
      // values that make a row count as filled; common times are also in empty rows
      countsBy: [
        "Employee",
        "OT Type",
        "MA Type",
        "Present Type",
        ...(hasSameTimesInAllRows(context) ? [] : (["Begin Offset", "End Offset"] as const)),
      ],
      summary: { title: "Employee", amount: ["Duration"] },
    }),
  }),
});
export type BatchOvertimeForm = Form<ReturnType<typeof makeFormSections>>;
export type OvertimeRow = BatchOvertimeForm["fields"]["OT Sheet"]["Grid"]["rows"][number];

/** A row for third-party code. */
interface OvertimeRowForThirdParties {
  /**
   * Given when rows are read. `toSheetTree` ignores it and names rows by position.
   */
  ID?: string;
  Employee: number;
  /**
   * Text such as "18:05", whereas the tree stores minutes, here 18 × 60 + 5 = 1085.
   */
  BeginOffset: string;
  EndOffset: string;
  OTType: number;
  MAType: number;
  PresentType: string;
  Remarks: string;
  Duration: number;
  /**
   * The duration as the form shows it. It isn't used when rows are set; `Duration` in minutes is.
   */
  DurationDisValue: string;
}

/**
 * Pads to four digits, so 1 becomes "0001". Longer numbers aren't cut.
 */
const makeRowId = (index: number): string => String(index).padStart(4, "0");
/**
 * Missing values become 0 or an empty text, so third-party code can't tell a missing time from
 * 00:00 or a missing overtime type from type 0.
 */
const toRowForThirdParties = (row: OvertimeRow, index: number): OvertimeRowForThirdParties => ({
  ID: makeRowId(index),
  Employee: row.Employee.value ?? 0,
  BeginOffset: FormatTimeByOffsetMinutes(row["Begin Offset"].value ?? 0),
  EndOffset: FormatTimeByOffsetMinutes(row["End Offset"].value ?? 0),
  OTType: row["OT Type"].value ?? 0,
  MAType: row["MA Type"]?.value ?? 0,
  PresentType: row["Present Type"]?.value ?? "",
  Remarks: row.Remarks?.value ?? "",
  Duration: row.Duration.value?.minutes ?? 0,
  DurationDisValue: row.Duration.text,
});

export class CWftBatchOtInfo extends defineFormModel(makeFormSections) {
  constructor(form?: CConfig) {
    super(form);
    // Must be fetched before the assignment below; afterwards the name would lead to the
    // replacement, which would call itself without end.
    const replaceSheet = this.ResetOTSheet;
    // Takes `giData` and passes it on as the tree that the inherited method expects. If `giData`
    // is left out, it counts as an empty list.
    const replaceOvertimeRows = ({ giData = [] }: { giData?: OvertimeRowForThirdParties[] }) =>
      replaceSheet({ cfgOTSheet: this.toSheetTree(giData) });
    Object.assign(this, { ResetOTSheet: replaceOvertimeRows });
  }
  /** Converts rows of third-party code to a tree, even incomplete ones. Without rows, the tree has the scheme's columns. */
  private toSheetTree(thirdPartyRows: readonly OvertimeRowForThirdParties[]): CConfig {
    const sheetTree = new CConfig();
    if (thirdPartyRows.length === 0) return this.contextOfSection("OT Sheet").tree?.copySubtree("", false) ?? sheetTree;
    // The columns come from the current sheet, not from the new rows: a remark is dropped if the
    // sheet has no column for remarks.
    const { bMAType, bPresentType, bRemarks } = this.iOTSheetUseCol;
    thirdPartyRows.forEach((row, index) => {
      const rowTree = sheetTree.GainSubkey(makeRowId(index));
      rowTree.WriteDWord("", "Employee", row.Employee);
      rowTree.WriteDWord("", "Begin Offset", GetMinutes(row.BeginOffset));
      rowTree.WriteDWord("", "End Offset", GetMinutes(row.EndOffset));
      rowTree.WriteDWord("", "Duration", row.Duration);
      rowTree.WriteDWord("", "OT Type", row.OTType);
      if (bMAType) rowTree.WriteDWord("", "MA Type", row.MAType);
      if (bPresentType) rowTree.WriteString("", "Present Type", row.PresentType);
      if (bRemarks) rowTree.WriteString("", "Remarks", row.Remarks);
    });
    return sheetTree;
  }
  private get sheet() {
    return this.fields["OT Sheet"].Grid;
  }
  /** Returns the day in microseconds since 1970, or "0". */
  GetDate = () => {
    // An empty date must be caught before the conversion. "2024-03-01" gives "1709251200000000",
    // as text.
    const overtimeDay = this.fields["OT Info"].Date.value;
    return overtimeDay === "" ? "0" : String(dayToMicroseconds(overtimeDay));
  };
  GetReason = () => this.fields["OT Info"].Reason.value;
  /**
   * Empty rows are skipped before the IDs are given, so an ID is the position among the filled
   * rows and may differ from the position in the grid.
   */
  GetOTSheetInfo = () => this.sheet.filled.map(toRowForThirdParties);
  /**
   * An arrow function, because `iOTSheetUseCol` passes it to `map` without its object. The
   * section's context tree comes first, then the section found in the model's tree, and last an
   * empty one without columns.
   */
  private readonly hasSheetColumn = (name: string) =>
    hasColumn(this.contextOfSection("OT Sheet").tree ?? this.findSectionTree("OT Sheet") ?? new CConfig(), name);
  /** True if the sheet has a column for meal allowances. */
  IsOTSheetUseMAType = () => this.hasSheetColumn("MA Type");
  IsOTSheetUsePresentType = () => this.hasSheetColumn("Present Type");
  IsOTSheetUseRemarks = () => this.hasSheetColumn("Remarks");
  get iOTSheetUseCol() {
    // The names depend on the key order of `optionalCellTypes`: meal allowance, presence type,
    // remarks.
    const [bMAType, bPresentType, bRemarks] = Object.keys(optionalCellTypes).map(this.hasSheetColumn);
    return { bMAType, bPresentType, bRemarks };
  }

  override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
    // Builds the rows from the fields at each read, so third-party code gets current values.
    // Changing the returned array doesn't change the form; `ResetOTSheet` does that.
    if (record === "iOTSheet" && property === "giData") return this.GetOTSheetInfo() as T;
    return super._ReadProperty(record, property, otherwise);
  }
}
