/** Measures how long it takes to read and write records as config text, compared with JSON. */
import { CConfig } from "../src/core/config.ts";

const records = 500;
const tree = new CConfig();
const objects: Record<string, Record<string, unknown>> = {};
for (let id = 1; id <= records; id += 1) {
  // The ten values exercise the five writers called below. Created is computed as a number before
  // it becomes text, which stays exact because 1709596800000000 plus at most 500 is below 2^53.
  const record = {
    Name: `Employee ${id}`,
    Alias: `e${id}`,
    _SP: `employee ${id} e${id}`,
    Department: "Head office\\Sales\\East",
    Site: 3,
    Number: id,
    Created: String(1709596800000000 + id),
    Deprecated: "0",
    Rate: id / 7,
    Active: id % 2 === 0,
  };
  objects[id] = record;
  const key = tree.GainSubkey(`Content\\${id}`);
  for (const name of ["Name", "Alias", "_SP", "Department"] as const) key.WriteString("", name, record[name]);
  for (const name of ["Site", "Number"] as const) key.WriteDWord("", name, record[name]);
  for (const name of ["Created", "Deprecated"] as const) key.WriteQWord("", name, record[name]);
  key.WriteDouble("", "Rate", record.Rate);
  key.WriteBool("", "Active", record.Active);
}
const ini = tree.toIni();
const json = JSON.stringify(objects);

/**
 * Runs the work 300 times in one process, so the first rounds, which also pay for warming up the
 * engine, are a small part of the sample.
 */
function median(run: () => void): number {
  const times: number[] = [];
  for (let round = 0; round < 300; round += 1) {
    const start = performance.now();
    run();
    times.push(performance.now() - start);
  }
  // Compares as numbers, since the default order is by text and would put 10 before 9. Of 300
  // sorted times, index 150 is the upper of the two middle ones, so a few slow rounds hardly move
  // the result.
  return times.sort((a, b) => a - b)[150]!;
}

/**
 * A new CConfig in each round keeps the content of earlier rounds out of the measurement.
 */
const config = median(() => {
  const read = new CConfig();
  read.fillFromIni(ini);
  read.toIni();
});
const plain = median(() => {
  JSON.stringify(JSON.parse(json));
});
console.log(
  `${records} records of 10 values, read and written: config ${config.toFixed(2)} ms, JSON ${plain.toFixed(2)} ms, ${(config / plain).toFixed(1)} times`,
);
