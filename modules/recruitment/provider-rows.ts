/** List rows of exam providers and talent providers. */
import { listRow, partnerRow } from "#records";

const { stCategory, ...talentProvider } = partnerRow;

export class CPartExamPro extends listRow(partnerRow) {}
export class CPartTalPro extends listRow(talentProvider) {}
