/** Base classes of the evaluation managers. Lists and queries write their result into the query object of the caller. */
import { type Conditions, type Operation, PagedService, type Paging } from "#client";
import {
  addAliases,
  type CConfig,
  dword,
  type Id,
  mapColumn,
  qword,
  type Row,
  rows,
  sentIfGiven,
  uploadedRow,
  values,
} from "#records";
import { makePeopleGroupsColumn } from "../goals/plans.ts";

export const reviewerColumns = { gReviewersApplicant: sentIfGiven(makePeopleGroupsColumn("Reviewers")) };

type ItemScore = readonly [id: Id, score: number];
/** Scores by the id of the competency or target. */
export const itemScoresColumn = sentIfGiven(
  mapColumn(
    values("Scores", dword),
    (list): ItemScore[] => list,
    (list) => list.map(([id, score]): [string, number] => [String(id), score]),
  ),
);

export type GridCell = string | number;

export abstract class EvaluationMgr<R extends Row, F extends Row & { stId: string }> extends PagedService<R, F> {
  /** Member of the query object that receives the rows. Each row's index is its number in the response. */
  protected queryMemberForResults = "ggmixResults";

  /** The values of a row as cells of a grid. Returns none without a row. */
  abstract makeEvaluationCells(row?: R): GridCell[];

  override rowsOf(response: CConfig): R[] {
    return rows("", this.rowClass, "index").read(response, "") as R[];
  }

  protected readonly writeResults = (list: R[], query: object): void => {
    Object.assign(query, { [this.queryMemberForResults]: list.map((row) => this.makeEvaluationCells(row)) });
  };

  /** Empties the query object's result before the request, so that it is also empty after a failure. */
  protected withResultsClearedFirst<A, V>(operation: Operation<[A], V>): Operation<[A], V> {
    return (query, ...rest) => {
      this.writeResults([], query as object);
      return operation(query, ...rest);
    };
  }

  private readonly sendQuery = this.query(this.writeResults);
  AdvQuery: Operation<[conditions: Conditions, paging?: Paging], R[]> = (conditions, ...rest) => {
    this.writeResults([], conditions);
    return this.sendQuery(conditions, ...rest);
  };

  /**
   * Wraps the HTTP request that creates an evaluation. The new id is written into the record that was current when the
   * request was sent.
   */
  protected makeEvaluationCreator<A>(request: (takeId: (response: CConfig) => string) => Operation<[A], string>) {
    return this.currentRecord.updateWith((update) =>
      request((response) => {
        const stId = response.ReadQWord("", "ID");
        update((record) => {
          record.stId = stId;
        });
        return stId;
      }),
    );
  }
}

/** Base class for evaluations whose reports can have attachments. */
export abstract class ReportEvaluationMgr<R extends Row, F extends Row & { stId: string }> extends EvaluationMgr<R, F> {
  protected lastUploadRow: ReturnType<typeof uploadedRow> = ["0", "", ""];

  DelAtt = this.defineRequest("DELETE /KVB/DAPI/HR/PE/SVO/Dpt/ATT/RemoveFrom", {
    nAttID: qword("AttID"),
    stProcID: qword("ProcID"),
  });
  onAttachmentUploaded(uploadResponse: string): void {
    this.lastUploadRow = uploadedRow({ result: uploadResponse });
  }
  /** Returns the file that was uploaded last. */
  GetNewUpdateAttInfo = () => this.lastUploadRow;
}

addAliases(ReportEvaluationMgr, {
  SetAddAttInfo: "onAttachmentUploaded",
});
