import { type RequestOptions, Service } from "#client";
import { BITS_WRITE, CConfig } from "#records";

type GradeAttendanceType = [grade: string, type: number];

/** The attendance type of each job grade, for employees whose own record has none. */
export class CDefaultCheckTypeMgr extends Service {
  apiPath = "HR/AM/DftAT";
  private gradeAttendanceTypes: GradeAttendanceType[] = [];
  private advancedOptions = new CConfig();

  /** Reads the table from a response, and sorts it by the number of the job grade. */
  RefreshDefaultCheckTypeTbl(tree: CConfig, bWithGrade = true): void {
    const gradeTree = bWithGrade ? tree.ObtainSubkeyIfExist("Grade") : tree;
    this.gradeAttendanceTypes = [];
    gradeTree.EnumValue((_, name) => this.gradeAttendanceTypes.push([name, gradeTree.ReadDWord("", name)]));
    this.gradeAttendanceTypes.sort(([a], [b]) => Number(a) - Number(b));
  }

  GetDefaultCheckTypeInfo = (): GradeAttendanceType[] => this.gradeAttendanceTypes.map((row) => [...row]);
  RetriveList = this.request("GET RetriveList", undefined, (response) => this.RefreshDefaultCheckTypeTbl(response));

  ResetAll(
    rows: GradeAttendanceType[],
    ...rest: [fnCb?: ((...given: never[]) => void) | null, scope?: unknown, o?: RequestOptions]
  ) {
    const requestBody = new CConfig();
    for (const [grade, type] of rows) requestBody.WriteDWord("Grade", grade, type);
    return this.request("POST ResetAll", () => requestBody)(...rest);
  }

  GetAdvOpt = this.request("GET GetAdvOpt", undefined, (response) => {
    this.advancedOptions = response;
  });
  GetAdvOptInfo = () => this.advancedOptions; // the loaded advanced options
  SetAdvOpt = this.request("PUT SetAdvOpt", () => this.advancedOptions);
  DefaultCheckTypeCanWrite = () => this.HasPermission("#hr.am.dftattype.", BITS_WRITE); // may the user change them?
}
