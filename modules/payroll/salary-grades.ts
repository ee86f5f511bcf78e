/** How much a salary may rise, by how well somebody works and how much they earn already. */
interface GradeCell {
  nLow: number;
  nHigh: number;
  nEmployees: number;
  nPercentage: number;
  nSalPercent: number;
  stBgColor: string;
  /** All cells of its colour. */
  gAsso: { nRow: number; nCol: number }[];
}
type GradeRow = [grade: number, ...cells: GradeCell[]];

/** From much work for little pay to the opposite. */
const ranges = [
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
const [grades, bands] = [5, 7];

/** Each step down in work or up in pay is one range further; the two lowest grades never get the middle one. */
function rangeAt(nRow: number, nCol: number): (typeof ranges)[number] {
  const place = nCol - nRow + 3;
  return ranges[place === 4 && nRow < 2 ? 5 : place]!;
}

export function GetSalaryGradeStatisticsModelData(): GradeRow[] {
  const places = Array.from({ length: grades * bands }, (_, index) => {
    return { nRow: Math.floor(index / bands), nCol: 1 + (index % bands) };
  });
  const cellAt = (nRow: number, nCol: number): GradeCell => {
    const range = rangeAt(nRow, nCol);
    const [stBgColor, nLow, nHigh] = range;
    const gAsso = places.filter((one) => rangeAt(one.nRow, one.nCol) === range).map((one) => ({ ...one }));
    return { nLow, nHigh, nEmployees: 0, nPercentage: 0, nSalPercent: 0, stBgColor, gAsso };
  };
  return Array.from({ length: grades }, (_, nRow) => {
    const own = places.filter((one) => one.nRow === nRow);
    return [nRow + 1, ...own.map(({ nCol }) => cellAt(nRow, nCol))];
  });
}
