/** The full record of a training institution. The practice server uses it, too. */
import { fullRecord, partnerDetails, partnerRights, partnerRow, withRights } from "#records";

export class CTrnOrg extends withRights(
  fullRecord({ ...partnerRow, ...partnerDetails }),
  partnerRights("#hr.trn.trnins."),
) {}
