/** A day's data of several employees, in columns that the scheme defines. For floating attendance and free statistics. */
import {
  date,
  defineFormModel,
  type Field,
  type Form,
  type FormContext,
  fieldSet,
  type Label,
  type Rows,
  readOnlyText,
  rowList,
  type Sections,
  textArea,
  userField,
} from "#forms";
import { CConfig, dayToMicroseconds, dword, rows, subtree, text } from "#records";
import { makePrecursorField } from "./applicant.ts";
import {
  computeFormulasOnChange,
  fieldTypeOf,
  isComputedColumn,
  loadFormulaInterpreter,
  readSheetColumns,
} from "./sheet-columns.ts";

/**
 * What differs between the two kinds of day sheet. The section names are keys of the form and of
 * the saved tree, and the names for third-party code are built from them: "Attend Sheet" gives
 * `ResetAttendSheet`, `ExportAttendSheet` and `cfgAttendSheet`. Renaming a section therefore
 * breaks saved requests and callers.
 */
interface DaySheetDefinition {
  requestTypeId: number;
  /** Names and titles of the two sections. */
  infoSection: string;
  infoTitle: Label;
  sheetSection: string;
  sheetTitle: Label;
  dayLabel: Label;
}

const columnLabelKeyOf = (titleIndex: number) => ["hr_am.float.sheet.grid", titleIndex, ":"] as const;

/**
 * The getters of the class and `fillApplicantInfo` look up "!Dpt" and "!Site" by these keys, so
 * they must change together.
 */
const makeDaySheetHeaderFields = ({ requestTypeId, dayLabel }: DaySheetDefinition) => ({
  Precursor: makePrecursorField(requestTypeId),
  Day: date(dayLabel, { required: true }),
  "!Dpt": readOnlyText("hr_am.wf.Department:", { name: "_UserDpt", legacyNames: "~UserDptSaveRawValue" }),
  "!Site": readOnlyText("Site:", { name: "_UserSite", legacyNames: "~UserSiteSaveRawValue" }),
});

/**
 * Builds the grid for one context: the employee, then the scheme's columns, then the remarks.
 */
function makeRowListField(context?: FormContext) {
  const sheetColumns = readSheetColumns(context);
  const cellTypes = {
    Employee: userField(columnLabelKeyOf(0), { required: true, savedText: false }),
    ...Object.fromEntries(sheetColumns.map((one) => [one.key, fieldTypeOf(one)])),
    Remarks: textArea(columnLabelKeyOf(1)),
  };
  // Computed columns are left out, because a formula such as "1.234" has a result even in a blank
  // row. That row would then count as filled and demand an employee.
  const enteredColumnKeys = sheetColumns.filter((one) => !isComputedColumn(one)).map(({ key }) => key);
  return rowList(cellTypes, {
    allColumns: true,
    keepsColumns: false,
    grows: ["Employee"],
    countsBy: ["Employee", "Remarks", ...enteredColumnKeys] as "Employee"[],
    summary: { title: "Employee" },
  });
}

/**
 * The sections are built per context, because the columns come from the scheme and aren't known
 * when the class is created.
 */
const makeSectionsFactory = (definition: DaySheetDefinition) => (context?: FormContext) =>
  ({
    [definition.infoSection]: fieldSet(definition.infoTitle, makeDaySheetHeaderFields(definition)),
    [definition.sheetSection]: fieldSet(definition.sheetTitle, { Grid: makeRowListField(context) }),
  }) as Sections;

/**
 * Reads saved rows without knowing the scheme: its columns stay together in one subtree, from
 * which the caller reads values by name and type.
 */
const storedRowsColumn = rows("", {
  nEmployee: dword("Employee"),
  cfgVars: subtree("Vars"),
  stRemarks: text("Remarks"),
});

/** Creates the class for a day sheet. It has one day's data of several employees, with a row for each employee. */
export function createDaySheetClass(definition: DaySheetDefinition) {
  // Replaces only the first space, which is enough for section names of two words.
  const removeSpace = (name: string) => name.replace(" ", "");
  return class extends defineFormModel(makeSectionsFactory(definition), { GetDay: "getDayInMicroseconds" }) {
    /** Rows that third-party code has set. They are saved unchanged, because only the scheme knows their columns. */
    private thirdPartyRowsTree: CConfig | null = null;

    constructor(form?: CConfig) {
      super(form);
      // The names depend on the definition, so these methods are set on each instance and can't be
      // declared in the class.
      Object.assign(this, {
        [`Reset${removeSpace(definition.sheetSection)}`]: (values: Record<string, CConfig | undefined>) => {
          // Without the expected key in `values`, the rows that were set before stay. The tree is
          // kept as it is, not copied.
          this.thirdPartyRowsTree = values[`cfg${removeSpace(definition.sheetSection)}`] ?? this.thirdPartyRowsTree;
        },
        [`Export${removeSpace(definition.sheetSection)}`]: (tree: CConfig) => {
          if (this.thirdPartyRowsTree) tree.Replace(definition.sheetSection, this.thirdPartyRowsTree);
        },
      });
    }

    private get info() {
      return this.fields[definition.infoSection] as Record<string, Field<string>>;
    }
    GetDptTxt = () => this.info["!Dpt"]!.value;
    GetSiteTxt = () => this.info["!Site"]!.value;
    /**
     * The day as a decimal text: "1709251200000000" for 2024-03-01, and "0" if the field isn't
     * present.
     */
    getDayInMicroseconds = (): string => {
      const { value, present } = this.info.Day!;
      return present ? String(dayToMicroseconds(value)) : "0";
    };
    /**
     * An arrow function, so subclasses can offer it under a second name and it keeps its `this`.
     * Without a saved section it reads an empty tree.
     */
    readRows = () => storedRowsColumn.read(this.sectionTrees[definition.sheetSection] ?? new CConfig(), "");

    /**
     * Serves the two sheet properties that the declared fields don't cover. For "Attend Sheet",
     * `giAttendSheet` of `iAttendSheet` gives the parsed rows, and `cfgAttendSheet` gives the tree
     * that was set, or else `otherwise`. The base class answers the rest.
     */
    override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
      const isSheetRecord = record === `i${removeSpace(definition.sheetSection)}`;
      if (isSheetRecord && property === `gi${removeSpace(definition.sheetSection)}`) return this.readRows() as T;
      if (isSheetRecord && property === `cfg${removeSpace(definition.sheetSection)}`)
        return (this.thirdPartyRowsTree ?? otherwise) as T;
      return super._ReadProperty(record, property, otherwise);
    }
    /** Third-party code uses a misspelled name for the site. */
    protected override findFieldPart(section: string, property: string) {
      return super.findFieldPart(section, property === "stSiteaveRawValue" ? "stSite" : property);
    }
  };
}

/** Saves the applicant's department and site with the request. */
function fillApplicantInfo({ fields, models, level, request }: Form, section: string): void {
  const { "!Dpt": department, "!Site": site } = fields[section] as Record<"!Dpt" | "!Site", Field<string>>;
  // At level 0 the logged-in user is the applicant. At other levels someone else may have the form
  // open, so the request says who applied.
  const applicantId = level === 0 ? models.getLoggedInUserMgr().GetLoginUserId() : request.nApplicant;
  const employee = models.GetUserMgr().GetMiniUser(applicantId);
  // If the employee or the site isn't found, the texts are empty.
  department.value = employee?.stDptPath ?? "";
  site.value = models.getSiteAndPlaceMgr().GetSiteEntityById(employee?.nSite ?? 0)?.stName ?? "";
}

export const makeDaySheetRequestOptions = (definition: DaySheetDefinition) => ({
  // for requests with one day's data of several employees
  revocable: true,
  load: loadFormulaInterpreter,
  rules: { [definition.infoSection]: (form: Form) => fillApplicantInfo(form, definition.infoSection) },
  shownRules: {
    // Runs in read-only forms too, so readers see results computed from the saved entries and not
    // the saved results.
    [definition.sheetSection]: (form: Form) =>
      computeFormulasOnChange(form, form.fields[definition.sheetSection]!.Grid as Rows),
  },
});
