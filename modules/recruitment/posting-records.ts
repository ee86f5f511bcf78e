/** Records of job postings. The columns are sent in this order. The practice server uses them, too. */
import {
  addAliases,
  bool,
  type CConfig,
  computed,
  dayToMicroseconds,
  defineRecord,
  double,
  dword,
  formatStoredDay,
  key,
  mapColumn,
  nested,
  ownId,
  qword,
  rows,
  text,
  texts,
  time,
  values,
  withRights,
  writeColumns,
} from "#records";

export const postingState = { preparing: 1, submitted: 2, closed: 3 } as const;
export const candidateState = { refused: 0, waiting: 1, passed: 2, hired: 3, onboard: 4 } as const;

const postingColumns = {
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
  /** Id of the requisition for which the posting was created. */
  stPrecursor: qword("Precursor"),
};

export class CPartJobPos extends defineRecord(postingColumns) {}

/** Column with the day of an interview. Values that aren't a date, such as "0", are read unchanged. */
const interviewDayColumn = mapColumn(
  qword("Date"),
  (value) => (/^[1-9]/.test(value) ? formatStoredDay(value) : value),
  (value) => String(dayToMicroseconds(value)),
);
const isRequestId = (id: string): boolean => id !== "" && id !== "0";

/** A candidate: [key, state, interview day, id, name, score, hired, interview request, has an interview request] */
const candidateColumns = [
  key(),
  dword("CandiState"),
  interviewDayColumn,
  qword("CandiID"),
  text("Name"),
  double("Score"),
  bool("Hire"),
  qword("WfID"),
  computed((tree) => isRequestId(tree.ReadQWord("", "WfID"))),
] as const;
export const makeCandidatesColumn = (path: string) => rows(path, candidateColumns, 4);

const makeItemsWithDescriptionColumn = (list: string) => rows(list, [key(), text("Item"), text("Desc")], 2);

/** The texts and candidates of a posting. Clients only send these columns. */
const postingDetailColumns = {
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
      ggstResponsibilities: makeItemsWithDescriptionColumn("Responsibilities"),
      ggstQualifications: makeItemsWithDescriptionColumn("Qualifications"),
      ggstOthers: makeItemsWithDescriptionColumn("Others"),
    }),
    ggmixCandidates: makeCandidatesColumn("Candidates"),
  }),
};

export class JobPosting extends withRights(
  defineRecord({ ...postingColumns, gAllocations: values("JobCount Alloc.", dword), ...postingDetailColumns }),
  {
    Basic: "#hr.stf.jobpost.basic.",
    Candi: "#hr.stf.jobpost.candi.",
  },
) {
  IsPreparing(): boolean {
    return this.nStatus === postingState.preparing;
  }
  IsSubmitted(): boolean {
    return this.nStatus === postingState.submitted;
  }
  IsClosed(): boolean {
    return this.nStatus === postingState.closed;
  }

  override write(tree: CConfig, server = false): CConfig {
    return server ? super.write(tree, true) : this.ExportJobPostAndCandi(tree);
  }
  ExportJobPostAndCandi(tree: CConfig): CConfig {
    return writeColumns(postingDetailColumns, tree, this);
  }
  writeCandidates(tree: CConfig): CConfig {
    makeCandidatesColumn("").write(tree, this.iJobPost.ggmixCandidates);
    return tree;
  }

  /** Returns the waiting candidates who don't have an interview request yet. */
  listCandidatesWithoutInterview(): [id: string, name: string][] {
    return this.iJobPost.ggmixCandidates
      .filter(([, state, , , , , , workflow]) => state === candidateState.waiting && !isRequestId(workflow))
      .map(([, , , id, name]) => [id, name]);
  }
}

addAliases(JobPosting, {
  ExportCandi: "writeCandidates",
  GetWfeCanUseCandi: "listCandidatesWithoutInterview",
});
