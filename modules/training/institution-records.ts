/** Records of training institutions. The practice server uses them, too. */
import {
  defineFullRecord,
  defineListRow,
  partnerColumns,
  partnerDetailColumns,
  partnerRights,
  withRights,
} from "#records";

export class CPartTrnOrg extends defineListRow(partnerColumns) {}

export class CTrnOrg extends withRights(
  defineFullRecord({ ...partnerColumns, ...partnerDetailColumns }),
  partnerRights("#hr.trn.trnins."),
) {}
