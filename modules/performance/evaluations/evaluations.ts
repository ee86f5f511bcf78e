/** What the managers of all evaluations share: what is found goes to whoever asked for it. */
import { type Conditions, type Operation, PagedService, type Paging } from "#client";
import { mapColumn, type CConfig, dword, sentIfGiven, type Id, qword, type Row, rows, uploadedRow, values } from "#records";
import { identities } from "../goals/plans.ts";

export const reviewers = { gReviewersApplicant: sentIfGiven(identities("Reviewers")) };

type Scored = readonly [id: Id, score: number];
/** What somebody gives each competency or target. */
export const scores = sentIfGiven(
  mapColumn(
    values("Scores", dword),
    (list): Scored[] => list,
    (list) => list.map(([id, score]): [string, number] => [String(id), score]),
  ),
);

export type Cell = string | number;

export abstract class Evaluations<R extends Row, F extends Row & { stId: string }> extends PagedService<R, F> {
  /** The field in which whoever asks finds the rows, each at its place in the answer. */
  protected results = "ggmixResults";

  protected abstract readonly shown: (row: R) => Cell[];

  protected override rowsOf(answer: CConfig): R[] {
    return rows("", this.row, "index").read(answer, "") as R[];
  }

  protected readonly give = (list: R[], asked: object): void => {
    Object.assign(asked, { [this.results]: list.map((row) => this.shown(row)) });
  };

  /** Until the answer is there nothing is found, and nothing after a failure. */
  protected finding<A, V>(ask: Operation<[A], V>): Operation<[A], V> {
    return (asked, ...rest) => {
      this.give([], asked as object);
      return ask(asked, ...rest);
    };
  }

  private readonly ask = this.query(this.give);
  AdvQuery: Operation<[conditions: Conditions, paging?: Paging], R[]> = (conditions, ...rest) => {
    this.give([], conditions);
    return this.ask(conditions, ...rest);
  };

  /** The new one's id goes to the record that was current when it was asked for. */
  protected creating<A>(request: (takeId: (answer: CConfig) => string) => Operation<[A], string>) {
    return this.own.updateWith((tell) =>
      request((answer) => {
        const stId = answer.ReadQWord("", "ID");
        tell((record) => {
          record.stId = stId;
        });
        return stId;
      }),
    );
  }
}

/** Evaluations whose reports may have attachments. */
export abstract class ReportedEvaluations<R extends Row, F extends Row & { stId: string }> extends Evaluations<R, F> {
  protected uploaded: ReturnType<typeof uploadedRow> = ["0", "", ""];

  DelAtt = this.request("DELETE /KVB/DAPI/HR/PE/SVO/Dpt/ATT/RemoveFrom", {
    nAttID: qword("AttID"),
    stProcID: qword("ProcID"),
  });
  /** From an upload's answer. */
  SetAddAttInfo(result: string): void {
    this.uploaded = uploadedRow({ result });
  }
  GetNewUpdateAttInfo = () => this.uploaded;
}
