/** Meanings of the numbers in records. */

export const goalStates = { PREPARING: 0, ONGOING: 1, CLOSED: 2 };
/** A plan is a project or a routine task that leads to a goal. */
export const planStates = goalStates;
export const planTypes = { PROJECT: 1, ROUTINE: 2 };

export const feedbackStates = { nINVALID: 0, nPREPARING: 1, nREVIEW: 2, nCLOSED: 3 };
export const departmentEvaluationStates = { nINVALID: 0, nPREPARING: 1, nSUBMITTED: 2, nREVIEW: 3, nCLOSED: 4 };

export const evaluationStates = {
  // states of employees' evaluations: the high byte is the phase, the low byte the overall state
  nINVALID: 0,
  nPREPARING: 1,
  nAPPROVING: 2,
  nONGOING: 3,
  nPLANING: 0x101,
  nPLAN_SUBMITTED: 0x202,
  nPLAN_REEXAMINING: 0x302,
  nFIRST_HALF: 0x403,
  nMIDTERM_SELF: 0x503,
  nMIDTERM_MGR: 0x603,
  nSECOND_HALF: 0x703,
  nFINAL_SELF: 0x803,
  nFINAL_MGR: 0x902,
  nFINAL_SUBMITTED: 0xa02,
  nFINAL_CONFIRM: 0xb02,
  nHR_CONFIRM: 0xc02,
  nCLOSED: 0xd04,
};
export const phaseOf = (state: number): number => (state >> 8) & 255;
/** Returns the overall state: preparing, approving, ongoing or closed. */
export const overallStateOf = (state: number): number => state & 255;
/** All states with a phase, in the order of the phases. */
export const statesWithPhase = Object.values(evaluationStates).filter(phaseOf);

const operationNames = [
  "nSUBMIT_PLAN",
  "nAPPROVE_PLAN",
  "nREJECT_PLAN",
  "nREEXAM_PLAN",
  "nREJECT_PLAN_REEXAM",
  "nSUBMIT_MIDTERM_SELF",
  "nSUBMIT_MIDTERM_MGR",
  "nSUBMIT_FINAL_SELF",
  "nSUBMIT_FINAL_MGR",
  "nAPRROVE_FINAL",
  "nREJECT_FINAL",
  "nCONFIRM_FINAL",
  "nCONFIRM_HR",
  "nCHANGE_STATE",
  "nCLOSE_PROC",
  "nCHANGE_PROC_1RDMGR",
  "nCHANGE_PROC_1RDTRU",
  "nCHANGE_PROC_2RDMGR",
  "nCHANGE_PROC_2RDTRU",
  "nCHANGE_GOAL_MGR",
  "nCHANGE_PROJ_MGR",
  "nREOPEN_PROJ",
  "nREOPEN_ROUT",
  "nCHANGE_PROJ",
  "nCLOSE_PROJ",
  "nCLOSE_ROUT",
  "nCLOSE_GOAL",
  "nREOPEN_GOAL",
  "nCREATE_PROJ",
  "nCREATE_ROUT",
  "nCHANGE_DPT",
] as const;
type OperationName = (typeof operationNames)[number];

/** Types of the entries in the log of an employee's evaluation. */
export const logEntryTypes = Object.fromEntries(operationNames.map((name, type) => [name, type])) as Record<
  OperationName,
  number
>;
