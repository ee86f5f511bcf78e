import { type RequestOptions, Service } from "#client";
import { BITS_WRITE, CConfig } from "#records";

type GradeType = [grade: string, type: number];

/** The attendance type of each job grade, for employees whose own record has none. */
export class CDefaultCheckTypeMgr extends Service {
  path = "HR/AM/DftAT";
  private types: GradeType[] = [];
  private options = new CConfig();

  /** Reads the table from a response, and sorts it by the number of the job grade. */
  RefreshDefaultCheckTypeTbl(tree: CConfig, bWithGrade = true): void {
    const grades = bWithGrade ? tree.ObtainSubkeyIfExist("Grade") : tree;
    this.types = [];
    grades.EnumValue((_, name) => this.types.push([name, grades.ReadDWord("", name)]));
    this.types.sort(([a], [b]) => Number(a) - Number(b));
  }

  GetDefaultCheckTypeInfo = (): GradeType[] => this.types.map((row) => [...row]);
  RetriveList = this.request("GET RetriveList", undefined, (response) => this.RefreshDefaultCheckTypeTbl(response));

  ResetAll(
    rows: GradeType[],
    ...rest: [fnCb?: ((...given: never[]) => void) | null, scope?: unknown, o?: RequestOptions]
  ) {
    const tree = new CConfig();
    for (const [grade, type] of rows) tree.WriteDWord("Grade", grade, type);
    return this.request("POST ResetAll", () => tree)(...rest);
  }

  GetAdvOpt = this.request("GET GetAdvOpt", undefined, (response) => {
    this.options = response;
  });
  GetAdvOptInfo = () => this.options;
  SetAdvOpt = this.request("PUT SetAdvOpt", () => this.options);
  DefaultCheckTypeCanWrite = () => this.HasPermission("#hr.am.dftattype.", BITS_WRITE);
}
