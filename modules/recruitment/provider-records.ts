/** Full records of companies that examine candidates (exam providers) or propose them (talent providers). */
import { fullRecord, partnerDetails, partnerRights, partnerRow, withRights } from "#records";

const { stCategory, ...talentProvider } = partnerRow;

export class CExamPro extends withRights(
  fullRecord({ ...partnerRow, ...partnerDetails }),
  partnerRights("#hr.stf.exampro."),
) {}

export class CTalPro extends withRights(
  fullRecord({ ...talentProvider, ...partnerDetails }),
  partnerRights("#hr.stf.talpro."),
) {}
