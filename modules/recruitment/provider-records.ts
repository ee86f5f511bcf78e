/** Records of companies that examine candidates (exam providers) or propose them (talent providers). */
import {
  defineFullRecord,
  defineListRow,
  partnerColumns,
  partnerDetailColumns,
  partnerRights,
  withRights,
} from "#records";

/**
 * Talent providers have no category, so it is taken out once here, and both their list row and
 * their full record build on the rest.
 */
const { stCategory, ...talentProviderColumns } = partnerColumns;

export class CPartExamPro extends defineListRow(partnerColumns) {}
export class CPartTalPro extends defineListRow(talentProviderColumns) {}

/**
 * The full record has the columns of the list row plus the details, with its own rights prefix.
 */
export class CExamPro extends withRights(
  defineFullRecord({ ...partnerColumns, ...partnerDetailColumns }),
  partnerRights("#hr.stf.exampro."),
) {}

export class CTalPro extends withRights(
  defineFullRecord({ ...talentProviderColumns, ...partnerDetailColumns }),
  partnerRights("#hr.stf.talpro."),
) {}
