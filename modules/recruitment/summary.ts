/*
 * Turns the CSV text that is stored with a request into one translated line: the request type
 * selects a maker, which takes the cells of the first row by position. An empty text or an unknown
 * type gives an empty line.
 */
import { lpk } from "#client";
import { CSV, ToFixedStr } from "#records";
import { jobTitleOf } from "./jobs.ts";
import { requestTypeIds } from "./request-types.ts";

const summaryMakersByType: Record<number, (cells: string[]) => string> = {
  // A total of 5 with 3 planned leaves 2 unscheduled; empty cells count as 0.
  [requestTypeIds.nJobRequstionWftId]: ([total = "", planned = ""]) =>
    lpk("hr_stf.wfjr.Total hire count: {THC}, Unscheduled: {UHC}", {
      THC: total,
      UHC: Number(total) - Number(planned),
    }),
  [requestTypeIds.nInterviewWftId]: ([job = "", score = "", decision, name]) =>
    lpk("hr_stf.wfiv.{NAME}, Job: {JOB}, Score: {FS}, Hire: {FD}", {
      NAME: name || lpk("<Invalid>"),
      JOB: jobTitleOf(job),
      FS: ToFixedStr(score),
      FD: lpk(decision === "Yes" ? "Yes" : "No"),
    }),
  [requestTypeIds.nHireWftId]: ([name = "", job = ""]) =>
    lpk("hr_stf.wfhi.Job: {JOB}, Name: {NAME}", { JOB: jobTitleOf(job), NAME: name }),
};

/** Returns one line about a request, for lists. `summaryCsv` is the text that the server stores for this purpose. */
export function formatRequestSummary(requestType: number, summaryCsv: string | null): string {
  const [cells] = summaryCsv ? CSV.Import(summaryCsv) : [];
  return (cells && summaryMakersByType[requestType]?.(cells)) ?? "";
}
