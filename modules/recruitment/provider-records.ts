/** Records of companies that examine candidates (exam providers) or propose them (talent providers). */
import { defineFullRecord, defineListRow, partnerDetails, partnerRights, partnerRow, withRights } from "#records";

const { stCategory, ...talentProviderColumns } = partnerRow;

export class CPartExamPro extends defineListRow(partnerRow) {}
export class CPartTalPro extends defineListRow(talentProviderColumns) {}

export class CExamPro extends withRights(
  defineFullRecord({ ...partnerRow, ...partnerDetails }),
  partnerRights("#hr.stf.exampro."),
) {}

export class CTalPro extends withRights(
  defineFullRecord({ ...talentProviderColumns, ...partnerDetails }),
  partnerRights("#hr.stf.talpro."),
) {}
