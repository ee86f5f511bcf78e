/** Records of training institutions. The practice server uses them, too. */
import { defineFullRecord, defineListRow, partnerDetails, partnerRights, partnerRow, withRights } from "#records";

export class CPartTrnOrg extends defineListRow(partnerRow) {}

export class CTrnOrg extends withRights(
  defineFullRecord({ ...partnerRow, ...partnerDetails }),
  partnerRights("#hr.trn.trnins."),
) {}
