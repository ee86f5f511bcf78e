/** Open positions, in the order of the wire. The practice server uses it too. */
import {
  mapColumn,
  bool,
  type CConfig,
  computed,
  double,
  dword,
  GetUTCSecond,
  key,
  nested,
  ownId,
  qword,
  ReadDate,
  record,
  rows,
  text,
  texts,
  time,
  values,
  withRights,
  writeColumns,
} from "#records";

export const PostingState = { preparing: 1, submitted: 2, closed: 3 } as const;
export const CandidateState = { refused: 0, waiting: 1, passed: 2, hired: 3, onboard: 4 } as const;

const posting = {
  nId: ownId(),
  nStatus: dword("Status"),
  stDepartment: text("Department"),
  stDptPath: text("Dpt. Path"),
  nSite: dword("Site"),
  stSitePath: text("Site Path"),
  nJobPos: dword("JobPos"),
  stJobName: text("JobName"),
  stJobLevel: text("JobLevel"),
  nJobGrade: dword("JobGrade"),
  nJobCount: dword("JobCount"),
  nHiredCount: dword("Hired Count"),
  stSubmitTime: time("SubmitTime"),
  stTimestamp: time("Timestamp"),
  nCreator: dword("Creator"),
  /** The requisition that it follows. */
  stPrecursor: qword("Precursor"),
};

export class CPartJobPos extends record(posting) {}

/** "0" and what else is no day stays as it is. */
const dayOrRaw = mapColumn(
  qword("Date"),
  (value) => (/^[1-9]/.test(value) ? ReadDate(value) : value),
  (value) => String(GetUTCSecond(value)),
);
const isWorkflow = (id: string): boolean => id !== "" && id !== "0";

/** Key, state, day, id, name, score, decision, interview, and whether there is an interview. */
const candidate = [
  key(),
  dword("CandiState"),
  dayOrRaw,
  qword("CandiID"),
  text("Name"),
  double("Score"),
  bool("Hire"),
  qword("WfID"),
  computed((tree) => isWorkflow(tree.ReadQWord("", "WfID"))),
] as const;
export const candidates = (path: string) => rows(path, candidate, 4);

const conditions = (list: string) => rows(list, [key(), text("Item"), text("Desc")], 2);

/** What people write in a posting, and who has applied. */
const published = {
  iJobPost: nested("", {
    stCB: text("JobPost\\C&B"),
    stContact: text("JobPost\\Contact"),
    stRemarks: text("JobPost\\Remarks"),
    gstHighlights: mapColumn(
      texts("JobPost\\Highlights"),
      (list) => list.filter(Boolean),
      (list) => list,
    ),
    iJD: nested("JobPost\\JD", {
      stDesc: text("Desc"),
      ggstResponsibilities: conditions("Responsibilities"),
      ggstQualifications: conditions("Qualifications"),
      ggstOthers: conditions("Others"),
    }),
    ggmixCandidates: candidates("Candidates"),
  }),
};

export class JobPosting extends withRights(
  record({ ...posting, gAllocations: values("JobCount Alloc.", dword), ...published }),
  {
    Basic: "#hr.stf.jobpost.basic.",
    Candi: "#hr.stf.jobpost.candi.",
  },
) {
  IsPreparing(): boolean {
    return this.nStatus === PostingState.preparing;
  }
  IsSubmitted(): boolean {
    return this.nStatus === PostingState.submitted;
  }
  IsClosed(): boolean {
    return this.nStatus === PostingState.closed;
  }

  /** The rest is the server's. */
  override write(tree: CConfig, server = false): CConfig {
    return server ? super.write(tree, true) : this.ExportJobPostAndCandi(tree);
  }
  ExportJobPostAndCandi(tree: CConfig): CConfig {
    return writeColumns(published, tree, this);
  }
  ExportCandi(tree: CConfig): CConfig {
    candidates("").write(tree, this.iJobPost.ggmixCandidates);
    return tree;
  }

  /** With whom an interview can be started. */
  GetWfeCanUseCandi(): [id: string, name: string][] {
    return this.iJobPost.ggmixCandidates
      .filter(([, state, , , , , , workflow]) => state === CandidateState.waiting && !isWorkflow(workflow))
      .map(([, , , id, name]) => [id, name]);
  }
}
