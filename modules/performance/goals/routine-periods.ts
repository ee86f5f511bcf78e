/** Periods of a routine, with scores, cumulated values and proposals for the next score. */
import {
  CConfig,
  computed,
  double,
  formatStoredDay,
  key,
  oneDayMicroseconds,
  qword,
  rows,
  ToFixedStr,
  time,
} from "#records";

/** The score is a double, or a whole number on some servers. */
const scoreColumn = computed((tree) => {
  // The raw value is read because a reader for one fixed type wouldn't fit both kinds of server. A
  // missing score, or one stored as another type, becomes 0.
  const storedScore = tree.ReadRawValue("", "Score");
  const isNumber = storedScore !== undefined && numberTypes.includes(tree.GetValueType("", "Score"));
  return isNumber ? (storedScore as number) : 0;
});
/**
 * Stands below its user, which works because the callback reads it when a tree is read, after the
 * module has been initialised.
 */
const numberTypes = [CConfig.TYPE_DWORD, CConfig.TYPE_DOUBLE];

const scoreRowsColumn = rows("Scores", {
  stSeq: key(),
  stPrdEndDay: qword("PrdEnd Day"),
  nScore: scoreColumn,
  _stTimestamp: time("_Timestamp"),
  nQuantity: double("Quantity"),
});
type PeriodScore = ReturnType<typeof scoreRowsColumn.read>[number];

/** Scores by the end of their period. If a period has several, the last one counts. */
export const scoresByPeriodColumn = computed(
  (tree): Record<string, PeriodScore | undefined> =>
    Object.fromEntries(scoreRowsColumn.read(tree, "").map((one) => [one.stPrdEndDay, one])),
);

interface CumulatedValue {
  /** The day on which the period ends. */
  name: string;
  value: number;
}

export const cumulatedValuesColumn = computed((tree) => {
  // The keys are the period ends exactly as stored. They must match the texts in gnAvaPrdEndList,
  // with which makeEvaluationRows looks up values and scores.
  const valueByPeriodEnd: Record<string, CumulatedValue | undefined> = {};
  const storedValuesTree = tree.getSubkeyOrEmpty("CumuValues");
  storedValuesTree.forEachValue((_, end) => {
    valueByPeriodEnd[end] = { name: formatStoredDay(end), value: double.readAt(storedValuesTree, "", end) };
  });
  return valueByPeriodEnd;
});

/**
 * The part of a routine that the rows need. CRoutine passes itself, so its list of period ends
 * must be set before the call.
 */
interface RoutineTaskWithScores {
  gnAvaPrdEndList: readonly string[];
  iSchdPrd: { stBeginDay: string };
  iScores: Record<string, PeriodScore | undefined>;
  iCumuValues: Record<string, CumulatedValue | undefined>;
  bExistRation: boolean;
}

/**
 * The labels exist in the type alone. Readers find cells by position, so both returns of
 * makeEvaluationRows must keep this order and length.
 */
export type RoutineEvaluationRow = [
  end: string,
  period: string,
  cumulated: number | "",
  quantity: string,
  score: string,
  time: string,
  isEvaluated: boolean,
  flag: false,
  proposedQuantity: number | "",
  proposedScore: number | "",
];

const formatNumber = (value: number): string => ToFixedStr(value, { bAuto: true });

/** Returns a row for each period that can be evaluated. */
export function makeEvaluationRows(routine: RoutineTaskWithScores): RoutineEvaluationRow[] {
  const periodEnds = routine.gnAvaPrdEndList;
  return periodEnds.map((end, index) => {
    // A period begins where the previous one ends, so the list has to be in ascending order. The
    // first period begins on the routine's first day.
    const periodBegin = index === 0 ? routine.iSchdPrd.stBeginDay : formatStoredDay(periodEnds[index - 1]);
    // The stored end is the first day after the period, so one day is subtracted for display. With
    // a begin on the 1st and ends on the 11th and 21st, the texts cover 1 to 10 and 11 to 20.
    const periodText = `${periodBegin} - ${formatStoredDay(Number(end) - oneDayMicroseconds)}`;
    const cumulatedValue = routine.iCumuValues[end]?.value;
    const periodScore = routine.iScores[end];
    // A period that has a score is shown as evaluated and gets no proposals.
    if (periodScore) {
      const { nQuantity, nScore, _stTimestamp } = periodScore;
      return [
        end,
        periodText,
        cumulatedValue ?? "",
        formatNumber(nQuantity),
        formatNumber(nScore),
        _stTimestamp,
        true,
        false,
        "",
        "",
      ];
    }
    // Compared with undefined, so that a cumulated value of 0 still counts as a quantity.
    const isScoredByQuantity = cumulatedValue !== undefined && routine.bExistRation;
    // One of the two proposals is filled. A value of 40 is proposed as the quantity if
    // bExistRation is set, otherwise as the score 140. Without a cumulated value the score is 100.
    const proposedQuantityAndScore = isScoredByQuantity
      ? ([cumulatedValue, ""] as const)
      : (["", Math.round(100 + (cumulatedValue ?? 0))] as const);
    return [end, periodText, cumulatedValue ?? "", "", "", "", false, false, ...proposedQuantityAndScore];
  });
}
