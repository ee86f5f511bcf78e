/** Company-defined schemes, and sample requests. */
import { CConfig } from "../src/core/config.ts";
import { otherValuesAllowedMarker } from "../src/workflow/model/records.ts";
import { localize } from "./localize.ts";
import { RequestState, type RequestStore } from "./requests.ts";
import type { Scheme } from "./schemes.ts";
import { skipPush } from "./todos.ts";
import type { ColumnTree } from "./trees.ts";

/** Type of company-defined requests: the client builds the form from the scheme. */
const companyDefinedRequestType = 4294967295;

/**
 * The scheme's columns and the sample forms both use these constants as keys. If one side had a
 * different text, the form's values would no longer match a column.
 */
const detailsSectionName = localize("用印信息|Document Details");
const documentFieldName = localize("文件名称|Document");
const purposeFieldName = localize("用途|Purpose");
const sealFieldName = localize("*印章|*Seal");
const contractSealName = localize("合同章|Contract seal");
/**
 * This name and the next one also go into the text of the postage formula, inside single quotes,
 * so a name with an apostrophe would end the quoted key early.
 */
const unitPriceFieldName = localize("单价|Price per Parcel");
const parcelCountFieldName = localize("件数|Parcels");

/**
 * Adds a scheme with two steps in a row. Only the second step brings fields of its own, so a
 * decision on the first has nothing to fill in. The caller needs the returned scheme to create
 * sample requests for it.
 */
function addCompanySealScheme(requests: RequestStore): Scheme {
  return requests.addScheme({
    name: localize("用印申请|Company Seal"),
    searchWords: "company seal stamp",
    type: companyDefinedRequestType,
    columns: {
      [detailsSectionName]: {
        [documentFieldName]: "text",
        [localize("份数|Copies")]: ["dword", 1],
        [purposeFieldName]: "text",
      },
      "Additional Fields": {
        [sealFieldName]: ["texts", [localize("公章|Company seal"), contractSealName, localize("财务章|Finance seal")]],
        [localize("快递公司|Courier")]: [
          "texts",
          [localize("顺丰|SF Express"), localize("中通|ZTO Express"), otherValuesAllowedMarker],
        ],
        [unitPriceFieldName]: "double",
        [parcelCountFieldName]: "dword",
        [localize("运费|Postage")]: [
          "formula",
          `iAdValues['${unitPriceFieldName}'] * iAdValues['${parcelCountFieldName}']`,
        ],
      },
    },
    steps: [
      { approverCode: "M,1" },
      {
        approverCode: "R,2",
        fields: { [localize("用印登记|Seal Register")]: { [localize("登记编号|Entry Number")]: "text" } },
        comments: localize("已核对文件|Documents checked"),
      },
    ],
  });
}

/**
 * Schemes come first, because each sample request takes the scheme object that `addScheme` has
 * returned.
 */
export function addSampleRequests(requests: RequestStore): void {
  const companySealScheme = addCompanySealScheme(requests);
  const suppliesSectionName = localize("用品|Supplies");
  const [itemFieldName, quantityFieldName] = [localize("名称|Item"), localize("数量|Quantity")];
  const columns: ColumnTree = { [suppliesSectionName]: { [itemFieldName]: "text", [quantityFieldName]: ["dword", 1] } };
  // The spread below copies only the top level, so both schemes are given the same `columns`
  // object. A change to it in place would reach both.
  const commonSchemeValues = { type: companyDefinedRequestType, columns, steps: [{ approverCode: "M,1" }] };
  const officeSuppliesScheme = requests.addScheme({
    ...commonSchemeValues,
    name: localize("办公用品申请|Office Supplies"),
    searchWords: "office supplies",
  });
  // `steps` must stay after the spread, or the common "M,1" step would replace it.
  const carScheme = requests.addScheme({
    ...commonSchemeValues,
    name: localize("车辆申请|Company Car"),
    searchWords: "company car vehicle",
    // a role that no employee has: nobody can approve the request
    steps: [{ approverCode: "R,1" }],
  });
  requests.trusteeIdByApprover.set(12, 2);

  const [employee, colleague, developer] = [1, 5, 6];
  // `map` also passes the index and the array, so a second parameter of `localize` would receive
  // the index here.
  const itemNames = [
    "笔记本|Notebooks",
    "签字笔|Pens",
    "文件夹|Folders",
    "打印纸|Printer paper",
    "白板|Whiteboards",
    "鼠标|Mice",
  ].map(localize);
  // Varies the orders without randomness: 110 gives item 110 % 6 = 2, the folders, and quantity 1
  // + 110 % 9 = 3. The `!` holds for whole numbers from 0; a negative one could find no item.
  const makeOrderForm = (number: number) => ({
    [suppliesSectionName]: {
      [itemFieldName]: itemNames[number % itemNames.length]!,
      [quantityFieldName]: 1 + (number % 9),
    },
  });
  // `name` is the text in both languages, which is localized here. Copies, courier, price and
  // parcels stay unset.
  const makeSealForm = (name: string) => ({
    [detailsSectionName]: { [documentFieldName]: localize(name), [purposeFieldName]: localize("签约|Signing") },
    "Additional Fields": { [sealFieldName]: contractSealName },
  });
  // Counts down so that the oldest request is added first: `daysAgo` runs from 120 to 11, and the
  // single requests after the loop go on from 6 to 1.
  for (let requestNumber = 110; requestNumber > 0; requestNumber -= 1) {
    // Every tenth request is rejected, 11 of the 110.
    const state = requestNumber % 10 === 0 ? RequestState.rejected : RequestState.approved;
    requests.addSampleRequest({
      scheme: officeSuppliesScheme,
      applicantId: employee,
      state,
      daysAgo: 10 + requestNumber,
      form: makeOrderForm(requestNumber),
    });
  }
  const { submitted, approved, revoked, preparing } = RequestState;
  requests.addSampleRequest({
    scheme: companySealScheme,
    applicantId: employee,
    state: revoked,
    daysAgo: 6,
    form: makeSealForm("框架协议|Framework agreement"),
  });
  requests.addSampleRequest({
    scheme: companySealScheme,
    applicantId: employee,
    state: approved,
    daysAgo: 5,
    form: makeSealForm("年度采购合同|Annual purchase contract"),
  });
  // An order form fits here because the car scheme has the same columns as the office supplies.
  requests.addSampleRequest({
    scheme: carScheme,
    applicantId: employee,
    state: submitted,
    daysAgo: 4,
    form: makeOrderForm(4),
  });
  requests.addSampleRequest({
    scheme: companySealScheme,
    applicantId: employee,
    state: submitted,
    daysAgo: 2,
    form: makeSealForm("保密协议|Non-disclosure agreement"),
  });
  requests.addSampleRequest({
    scheme: officeSuppliesScheme,
    applicantId: employee,
    state: preparing,
    daysAgo: 1,
    form: makeOrderForm(1),
  });
  // the first of two steps is approved
  const halfApprovedRequest = requests.addSampleRequest({
    scheme: companySealScheme,
    applicantId: colleague,
    state: submitted,
    daysAgo: 1,
    form: makeSealForm("授权书|Power of attorney"),
  });
  // The `!` relies on the first step, "M,1", finding an approver for this applicant.
  const approverContext = { user: requests.approverOf(halfApprovedRequest)!, push: skipPush };
  // Step 0 is the first step. It defines no fields, so the form is empty.
  requests.decideRequest(approverContext, halfApprovedRequest.id, {
    result: 0,
    step: 0,
    comments: localize("同意|Approved"),
    form: new CConfig(),
  });
  // These requests remain undecided, with ages from 27 down to 4 days.
  for (let requestNumber = 24; requestNumber > 0; requestNumber -= 1) {
    // Numbers 24, 16 and 8 go to the developer, the other 21 to the colleague.
    const applicantId = requestNumber % 8 === 0 ? developer : colleague;
    requests.addSampleRequest({
      scheme: officeSuppliesScheme,
      applicantId,
      state: submitted,
      daysAgo: 3 + requestNumber,
      form: makeOrderForm(requestNumber),
    });
  }
}
