/** Public API with records, dates and numbers: `#records`. It also works in Node, because the practice server uses it. */

export { attachments, CAttMgr, uploadedRow } from "../attachments/attachments.ts";
export { addAliases } from "../core/aliases.ts";
export * from "../core/config.ts";
export * from "../core/config-values.ts";
// names of earlier versions, which other repositories import
export { readDisplayValue as GetValueByType } from "../core/config-values.ts";
export { CSV } from "../core/csv.ts";
export * from "../core/date-time.ts";
export * from "../core/editor-rows.ts";
export * from "../core/library.ts";
export { makeSearchTest as searchRule } from "../core/library.ts";
export * from "../core/numbers.ts";
export * from "../core/permissions.ts";
export * from "../core/record.ts";
export { defineFullRecord as fullRecord, defineListRow as listRow, defineRecord as record } from "../core/record.ts";
export * from "../core/record-paths.ts";
export { departmentPathInBranch as CalcDptPath } from "../core/record-paths.ts";
export * from "../core/text.ts";
export { removeDirectionMarks as plainFileName } from "../core/text.ts";
export { CDiscuss } from "../discussion/discuss.ts";
export * from "../model/records/education.ts";
export {
  certificateColumns as certificateRow,
  languageColumns as languageRow,
  schoolColumns as schoolRow,
} from "../model/records/education.ts";
export * from "../model/records/partners.ts";
export { partnerColumns as partnerRow, partnerDetailColumns as partnerDetails } from "../model/records/partners.ts";
export * from "./earlier-names.ts";
