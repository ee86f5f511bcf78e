/** Records of companies that examine candidates (exam providers) or propose them (talent providers). */
import { fullRecord, listRow, partnerDetails, partnerRights, partnerRow, withRights } from "#records";

const { stCategory, ...talentProviderColumns } = partnerRow;

export class CPartExamPro extends listRow(partnerRow) {}
export class CPartTalPro extends listRow(talentProviderColumns) {}

export class CExamPro extends withRights(
  fullRecord({ ...partnerRow, ...partnerDetails }),
  partnerRights("#hr.stf.exampro."),
) {}

export class CTalPro extends withRights(
  fullRecord({ ...talentProviderColumns, ...partnerDetails }),
  partnerRights("#hr.stf.talpro."),
) {}
