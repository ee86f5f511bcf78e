import { type RequestOptions, Service } from "#client";
import { BITS_WRITE, CConfig, dword } from "#records";

/** Has no values, but third-party code creates it. */
export class CPartDefaultCheckType {
  Import(): void {}
  AssignFrom(): void {}
  Export(): void {}
}
export class CDefaultCheckType extends CPartDefaultCheckType {}

type GradeAttendanceType = [grade: string, type: number];

/** The attendance type of each job grade, for employees whose own record has none. */
export class CDefaultCheckTypeMgr extends Service {
  apiPath = "HR/AM/DftAT";
  private gradeAttendanceTypes: GradeAttendanceType[] = [];
  private advancedOptions = new CConfig();

  /** Reads the table from a response, and sorts it by the number of the job grade. */
  RefreshDefaultCheckTypeTbl(tree: CConfig, bWithGrade = true): void {
    const gradeTree = bWithGrade ? tree.getSubkeyOrEmpty("Grade") : tree;
    this.gradeAttendanceTypes = [];
    gradeTree.forEachValue((_, name) => this.gradeAttendanceTypes.push([name, dword.readAt(gradeTree, "", name)]));
    this.gradeAttendanceTypes.sort(([a], [b]) => Number(a) - Number(b));
  }

  /** Returns the attendance type of each job grade. */
  GetDefaultCheckTypeInfo = (): GradeAttendanceType[] => this.gradeAttendanceTypes.map((row) => [...row]);
  RetriveList = this.defineRequest("GET RetriveList", undefined, (response) =>
    this.RefreshDefaultCheckTypeTbl(response),
  );

  /** Saves the attendance types of all job grades. */
  ResetAll(
    rows: [grade: string | number, type: number][],
    ...rest: [fnCb?: ((...given: never[]) => void) | null, scope?: unknown, o?: RequestOptions]
  ) {
    const requestBody = new CConfig();
    for (const [grade, type] of rows) requestBody.WriteDWord("Grade", String(grade), type);
    return this.defineRequest("POST ResetAll", () => requestBody)(...rest);
  }

  /** Loads the options. `GetAdvOptInfo` returns them. */
  GetAdvOpt = this.defineRequest("GET GetAdvOpt", undefined, (response) => {
    this.advancedOptions = response;
  });
  GetAdvOptInfo = () => this.advancedOptions;
  SetAdvOpt = this.defineRequest("PUT SetAdvOpt", () => this.advancedOptions);
  DefaultCheckTypeCanWrite = () => this.HasPermission("#hr.am.dftattype.", BITS_WRITE);
}
