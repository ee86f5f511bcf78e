/** Records of training institutions. The practice server uses them, too. */
import { fullRecord, listRow, partnerDetails, partnerRights, partnerRow, withRights } from "#records";

export class CPartTrnOrg extends listRow(partnerRow) {}

export class CTrnOrg extends withRights(
  fullRecord({ ...partnerRow, ...partnerDetails }),
  partnerRights("#hr.trn.trnins."),
) {}
