/** Records of training institutions. The practice server uses them, too. */
import {
  fullRecord,
  listRow,
  partnerDetailColumns,
  partnerRowColumns,
  sectionRightsOfPartner,
  withRights,
} from "#records";

export class CPartTrnOrg extends listRow(partnerRowColumns) {}

export class CTrnOrg extends withRights(
  fullRecord({ ...partnerRowColumns, ...partnerDetailColumns }),
  sectionRightsOfPartner("#hr.trn.trnins."),
) {}
