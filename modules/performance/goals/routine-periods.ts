/** Periods of a routine, with scores, cumulated values and proposals for the next score. */
import { CConfig, computed, double, key, nOneDayMs, qword, ReadDate, rows, ToFixedStr, time } from "#records";

/** The score is a double, or a whole number on some servers. */
const score = computed((tree) => {
  const stored = tree.ReadRawValue("", "Score");
  const isNumber = stored !== undefined && numeric.includes(tree.GetValueType("", "Score"));
  return isNumber ? (stored as number) : 0;
});
const numeric = [CConfig.TYPE_DWORD, CConfig.TYPE_DOUBLE];

const scoreRows = rows("Scores", {
  stSeq: key(),
  stPrdEndDay: qword("PrdEnd Day"),
  nScore: score,
  _stTimestamp: time("_Timestamp"),
  nQuantity: double("Quantity"),
});
type Score = ReturnType<typeof scoreRows.read>[number];

/** Scores by the end of their period. If a period has several, the last one counts. */
export const scores = computed(
  (tree): Record<string, Score | undefined> =>
    Object.fromEntries(scoreRows.read(tree, "").map((one) => [one.stPrdEndDay, one])),
);

interface CumulatedValue {
  /** The day on which the period ends. */
  name: string;
  value: number;
}

export const cumulatedValues = computed((tree) => {
  const values: Record<string, CumulatedValue | undefined> = {};
  const stored = tree.ObtainSubkeyIfExist("CumuValues");
  stored.EnumValue((_, end) => {
    values[end] = { name: ReadDate(end), value: stored.ReadDouble("", end) };
  });
  return values;
});

interface RoutineData {
  gnAvaPrdEndList: readonly string[];
  iSchdPrd: { stBeginDay: string };
  iScores: Record<string, Score | undefined>;
  iCumuValues: Record<string, CumulatedValue | undefined>;
  bExistRation: boolean;
}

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
export function evaluationRows(routine: RoutineData): RoutineEvaluationRow[] {
  const ends = routine.gnAvaPrdEndList;
  return ends.map((end, index) => {
    const begin = index === 0 ? routine.iSchdPrd.stBeginDay : ReadDate(ends[index - 1]);
    const period = `${begin} - ${ReadDate(Number(end) - nOneDayMs)}`;
    const sum = routine.iCumuValues[end]?.value;
    const score = routine.iScores[end];
    if (score) {
      const { nQuantity, nScore, _stTimestamp } = score;
      return [end, period, sum ?? "", formatNumber(nQuantity), formatNumber(nScore), _stTimestamp, true, false, "", ""];
    }
    const isByQuantity = sum !== undefined && routine.bExistRation;
    const proposed = isByQuantity ? ([sum, ""] as const) : (["", Math.round(100 + (sum ?? 0))] as const);
    return [end, period, sum ?? "", "", "", "", false, false, ...proposed];
  });
}
