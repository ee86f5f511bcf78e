/** Table of allowed raises. Rows are performance grades from 1 to 5, the best; columns are pay bands from low to high. */
interface GradeCell {
  nLow: number;
  nHigh: number;
  nEmployees: number;
  nPercentage: number;
  nSalPercent: number;
  stBgColor: string;
  /** Positions of all cells with the same raise, including this one. */
  gAsso: { nRow: number; nCol: number }[];
}
type GradeRow = [grade: number, ...cells: GradeCell[]];

/** [color, lowest raise, highest raise], in percent. The first is for the best grade with the lowest pay. */
const raiseRangesWithColors = [
  ["#00FF00", 9, 11],
  ["#66FF66", 7, 9],
  ["#99FF99", 5, 7],
  ["#CCFFCC", 3, 5],
  ["#CCFFFF", 0, 2],
  ["#FFFF99", 0, 0],
  ["#FFCC99", 0, 0],
  ["#FFCC00", 0, 0],
  ["#FF9900", 0, 0],
  ["#FF6600", 0, 0],
  ["#FF0000", 0, 0],
] as const;
const [gradeCount, bandCount] = [5, 7];

/** A lower grade or a higher pay band moves to the next raise. The two lowest grades get no raise instead of 0-2%. */
function getSalaryRaiseRangeOfCell(nRow: number, nCol: number): (typeof raiseRangesWithColors)[number] {
  const raiseRangeIndex = nCol - nRow + 3;
  return raiseRangesWithColors[raiseRangeIndex === 4 && nRow < 2 ? 5 : raiseRangeIndex]!;
}

export function makeAllowedRaisesTable(): GradeRow[] {
  const cellPositions = Array.from({ length: gradeCount * bandCount }, (_, index) => {
    return { nRow: Math.floor(index / bandCount), nCol: 1 + (index % bandCount) };
  });
  const makeCell = (nRow: number, nCol: number): GradeCell => {
    const raiseRange = getSalaryRaiseRangeOfCell(nRow, nCol);
    const [stBgColor, nLow, nHigh] = raiseRange;
    const cellsWithSameRaise = cellPositions
      .filter((one) => getSalaryRaiseRangeOfCell(one.nRow, one.nCol) === raiseRange)
      .map((one) => ({ ...one }));
    return { nLow, nHigh, nEmployees: 0, nPercentage: 0, nSalPercent: 0, stBgColor, gAsso: cellsWithSameRaise };
  };
  return Array.from({ length: gradeCount }, (_, nRow) => {
    const cellPositionsInRow = cellPositions.filter((one) => one.nRow === nRow);
    return [nRow + 1, ...cellPositionsInRow.map(({ nCol }) => makeCell(nRow, nCol))];
  });
}
