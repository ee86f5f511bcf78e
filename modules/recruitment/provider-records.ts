/** Records of companies that examine candidates (exam providers) or propose them (talent providers). */
import {
  fullRecord,
  listRow,
  partnerDetailColumns,
  partnerRowColumns,
  sectionRightsOfPartner,
  withRights,
} from "#records";

const { stCategory, ...talentProviderColumns } = partnerRowColumns;

export class CPartExamPro extends listRow(partnerRowColumns) {}
export class CPartTalPro extends listRow(talentProviderColumns) {}

export class CExamPro extends withRights(
  fullRecord({ ...partnerRowColumns, ...partnerDetailColumns }),
  sectionRightsOfPartner("#hr.stf.exampro."),
) {}

export class CTalPro extends withRights(
  fullRecord({ ...talentProviderColumns, ...partnerDetailColumns }),
  sectionRightsOfPartner("#hr.stf.talpro."),
) {}
