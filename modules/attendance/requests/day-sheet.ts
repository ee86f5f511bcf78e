/** What several employees did on a day: a sheet whose columns the scheme defines. Two types of requests have it. */
import {
  date,
  type Field,
  type Form,
  type FormContext,
  fieldSet,
  formModel,
  type Label,
  type Rows,
  readOnlyText,
  rowList,
  type Sections,
  textArea,
  user,
} from "#forms";
import { CConfig, dword, GetUTCSecond, rows, subtree, text } from "#records";
import { precursor } from "./applicant.ts";
import { bindFormulas, columnFieldType, columnsAt, isComputed, loadFormulas } from "./sheet-columns.ts";

interface DaySheet {
  id: number;
  /** The sections' names, and their titles. */
  info: string;
  infoTitle: Label;
  sheet: string;
  sheetTitle: Label;
  day: Label;
}

const cell = (title: number) => ["hr_am.float.sheet.grid", title, ":"] as const;

const headOf = ({ id, day }: DaySheet) => ({
  Precursor: precursor(id),
  Day: date(day, { required: true }),
  "!Dpt": readOnlyText("hr_am.wf.Department:", { name: "_UserDpt", legacyNames: "~UserDptSaveRawValue" }),
  "!Site": readOnlyText("Site:", { name: "_UserSite", legacyNames: "~UserSiteSaveRawValue" }),
});

function sheetAt(at?: FormContext) {
  const columns = columnsAt(at);
  const cells = {
    Employee: user(cell(0), { required: true, savedText: false }),
    ...Object.fromEntries(columns.map((one) => [one.key, columnFieldType(one)])),
    Remarks: textArea(cell(1)),
  };
  const entered = columns.filter((one) => !isComputed(one)).map(({ key }) => key);
  return rowList(cells, {
    allColumns: true,
    keepsColumns: false,
    grows: ["Employee"],
    countsBy: ["Employee", "Remarks", ...entered] as "Employee"[],
    summary: { title: "Employee" },
  });
}

const sectionsOf = (names: DaySheet) => (at?: FormContext) =>
  ({
    [names.info]: fieldSet(names.infoTitle, headOf(names)),
    [names.sheet]: fieldSet(names.sheetTitle, { Grid: sheetAt(at) }),
  }) as Sections;

const storedRows = rows("", { nEmployee: dword("Employee"), cfgVars: subtree("Vars"), stRemarks: text("Remarks") });

export function daySheetModel(names: DaySheet) {
  const short = (name: string) => name.replace(" ", "");
  return class extends formModel(sectionsOf(names)) {
    /** The lines that other code gave: only a scheme knows their columns. */
    private given: CConfig | null = null;

    constructor(form?: CConfig) {
      super(form);
      Object.assign(this, {
        [`Reset${short(names.sheet)}`]: (values: Record<string, CConfig | undefined>) => {
          this.given = values[`cfg${short(names.sheet)}`] ?? this.given;
        },
        [`Export${short(names.sheet)}`]: (tree: CConfig) => {
          if (this.given) tree.Replace(names.sheet, this.given);
        },
      });
    }

    private get info() {
      return this.fields[names.info] as Record<string, Field<string>>;
    }
    GetDptTxt = () => this.info["!Dpt"]!.value;
    GetSiteTxt = () => this.info["!Site"]!.value;
    GetDay = () => {
      const { value, present } = this.info.Day!;
      return present ? String(GetUTCSecond(value)) : "0";
    };
    protected storedLines = () => storedRows.read(this.trees[names.sheet] ?? new CConfig(), "");

    override _ReadProperty<T>(record: string, property: string, otherwise?: T): T | undefined {
      const isSheet = record === `i${short(names.sheet)}`;
      if (isSheet && property === `gi${short(names.sheet)}`) return this.storedLines() as T;
      if (isSheet && property === `cfg${short(names.sheet)}`) return (this.given ?? otherwise) as T;
      return super._ReadProperty(record, property, otherwise);
    }
    /** Known by a misspelt name. */
    protected override find(section: string, property: string) {
      return super.find(section, property === "stSiteaveRawValue" ? "stSite" : property);
    }
  };
}

/** Who reports belongs somewhere; that is saved for those who read. */
function fillApplicantInfo({ fields, models, level, request }: Form, section: string): void {
  const { "!Dpt": department, "!Site": site } = fields[section] as Record<"!Dpt" | "!Site", Field<string>>;
  const applicant = level === 0 ? models.GetAppMgr().GetLoginUserId() : request.nApplicant;
  const person = models.GetUserMgr().GetMiniUser(applicant);
  department.value = person?.stDptPath ?? "";
  site.value = models.GetSiteGeoMgr().GetSiteEntityById(person?.nSite ?? 0)?.stName ?? "";
}

export const daySheetRules = (names: DaySheet) => ({
  revocable: true,
  load: loadFormulas,
  rules: { [names.info]: (form: Form) => fillApplicantInfo(form, names.info) },
  shownRules: { [names.sheet]: (form: Form) => bindFormulas(form, form.fields[names.sheet]!.Grid as Rows) },
});
