/** A routine's periods: what has been scored, what has come together, and what the next score could be. */
import { CConfig, computed, double, key, nOneDayMs, qword, ReadDate, rows, ToFixedStr, time } from "#records";

/** Some servers write whole numbers. */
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

/** By the end of their period; the last one counts. */
export const scores = computed(
  (tree): Record<string, Score | undefined> =>
    Object.fromEntries(scoreRows.read(tree, "").map((one) => [one.stPrdEndDay, one])),
);

interface Cumulated {
  /** The period's end as a day. */
  name: string;
  value: number;
}

export const cumulated = computed((tree) => {
  const values: Record<string, Cumulated | undefined> = {};
  const below = tree.ObtainSubkeyIfExist("CumuValues");
  below.EnumValue((_, end) => {
    values[end] = { name: ReadDate(end), value: below.ReadDouble("", end) };
  });
  return values;
});

interface Periods {
  gnAvaPrdEndList: readonly string[];
  iSchdPrd: { stBeginDay: string };
  iScores: Record<string, Score | undefined>;
  iCumuValues: Record<string, Cumulated | undefined>;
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

const shown = (value: number): string => ToFixedStr(value, { bAuto: true });

/** One row for each period that can be evaluated. */
export function evaluationRows(routine: Periods): RoutineEvaluationRow[] {
  const ends = routine.gnAvaPrdEndList;
  return ends.map((end, index) => {
    const begin = index === 0 ? routine.iSchdPrd.stBeginDay : ReadDate(ends[index - 1]);
    const period = `${begin} - ${ReadDate(Number(end) - nOneDayMs)}`;
    const sum = routine.iCumuValues[end]?.value;
    const given = routine.iScores[end];
    if (given) {
      const { nQuantity, nScore, _stTimestamp } = given;
      return [end, period, sum ?? "", shown(nQuantity), shown(nScore), _stTimestamp, true, false, "", ""];
    }
    const isByQuantity = sum !== undefined && routine.bExistRation;
    const proposed = isByQuantity ? ([sum, ""] as const) : (["", Math.round(100 + (sum ?? 0))] as const);
    return [end, period, sum ?? "", "", "", "", false, false, ...proposed];
  });
}
