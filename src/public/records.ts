/** Public API with records, dates and numbers: `#records`. It also works in Node, because the practice server uses it. */

export { attachments, CAttMgr, uploadedRow } from "../attachments/attachments.ts";
export { addAliases } from "../core/aliases.ts";
export * from "../core/config.ts";
export * from "../core/config-values.ts";
export { CSV } from "../core/csv.ts";
export * from "../core/date-time.ts";
export * from "../core/editor-rows.ts";
export * from "../core/library.ts";
export * from "../core/numbers.ts";
export * from "../core/permissions.ts";
export * from "../core/record.ts";
export * from "../core/record-paths.ts";
export * from "../core/text.ts";
export { CDiscuss } from "../discussion/discuss.ts";
export * from "../model/records/education.ts";
export * from "../model/records/partners.ts";
