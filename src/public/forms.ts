/** Public API for the views of modules: `#forms`. */

import { mainPage } from "../app/main-page.ts";
import { makeLazyComponent } from "../ui/lazy-view.ts";
import type { RequestType } from "../workflow/forms/field.ts";
import { registerRequestType } from "../workflow/forms/register-workflow.ts";
import { exposeGlobals } from "./expose-globals.ts";
import { attachPanelToView, requestCategoryOfModule } from "./module.ts";
import type { Panel } from "./module-view.ts";

export { requestPermission } from "../app/phone.ts";
export { default as AttachmentsField } from "../attachments/AttachmentsField.vue";
export { AttPanel } from "../attachments/attachment-panel.ts";
export { FileUpload, uploadUrl } from "../attachments/file-upload.ts";
export { CalcDistanceOnMap } from "../device/coordinates.ts";
export * from "../device/map/map.ts";
export {
  isStalePosition,
  type MeasuredPoint,
  measurePosition as GetCurrentAccuracyPosition,
} from "../device/position.ts";
export { CDiscussEditor } from "../discussion/discuss-editor.ts";
export { threadCalls } from "../discussion/thread-calls.ts";
export * from "../model/query-editors.ts";
// names of earlier versions, which other repositories import
export {
  cityChoiceEditor as cityEditor,
  departmentChoiceEditor as departmentEditor,
  gridChoiceEditor as gridEditor,
  hasOrNotEditor as hasOrNot,
  jobPositionChoiceEditor as jobPositionEditor,
  siteChoiceEditor as siteEditor,
  textEditor as plainText,
  titleChoiceEditor as titlesEditor,
  userChoiceEditor as userEditor,
  yesOrNoEditor as yesOrNo,
} from "../model/query-editors.ts";
export * from "../model/query-fields.ts";
export { defineQueryFields as queryFields, type QueryFieldNode as QueryNode } from "../model/query-fields.ts";
export { default as ChoiceSheet } from "../ui/ChoiceSheet.vue";
export { default as LayerPage } from "../ui/LayerPage.vue";
export { openWhenLoaded } from "../ui/lazy-view.ts";
export { useMenuLayer } from "../ui/menu-layer.ts";
export { default as PageListView } from "../ui/PageListView.vue";
export { PageList } from "../ui/page-list.ts";
export { goBack } from "../ui/page-nav.ts";
export { default as RecordCard } from "../ui/RecordCard.vue";
export { default as RefreshButton } from "../ui/RefreshButton.vue";
export { default as SearchBox } from "../ui/SearchBox.vue";
export { StyledTextView } from "../ui/styled-text.ts";
export { default as TabBar } from "../ui/TabBar.vue";
export { default as TitleBar } from "../ui/TitleBar.vue";
export { markComponentRaw as panelComponent, viewport } from "../ui/viewport.ts";
export { autofill } from "../workflow/forms/autofill.ts";
export { codecs } from "../workflow/forms/codecs.ts";
export * from "../workflow/forms/employee.ts";
export {
  bindFieldsToEmployee as bindEmployee,
  employeeDetailField as employeeDetail,
  managerNameOfDepartment as managerOfDepartment,
} from "../workflow/forms/employee.ts";
export type {
  AwaitResponse as Ask,
  DataLoadTask as Task,
  FieldOptions as Options,
  SectionRules as Rules,
} from "../workflow/forms/field.ts";
export * from "../workflow/forms/field.ts";
export * from "../workflow/forms/field-types.ts";
export {
  costCenterField as costCenter,
  departmentField as department,
  jobPositionField as jobPosition,
  makeChoicesFromRows as rowChoices,
  makeChoicesFromTexts as languageChoices,
  placeField as place,
  precursorPicker as precursorRequest,
  requestPicker as request,
  siteField as site,
  userField as user,
  userTypeField as userType,
  valueMustBeAmongChoices as mustBeOffered,
} from "../workflow/forms/field-types.ts";
export { makeFieldType as fieldType } from "../workflow/forms/form-field.ts";
export { defineFormModel as formModel } from "../workflow/forms/form-model.ts";
export { Formulas } from "../workflow/forms/formulas.ts";
export { jobPostings, lessons, type PagedList, type PageQuery } from "../workflow/forms/paged-lists.ts";
export { pagedPicker as paged } from "../workflow/forms/paged-picker.ts";
export { defineRequestType as defineWorkflow } from "../workflow/forms/register-workflow.ts";
export * from "../workflow/forms/scheme-fields.ts";
export { makeSchemeScriptInputs as schemeInputs } from "../workflow/forms/scheme-fields.ts";
export { isEmptyValue, isMarkedUnanswered } from "../workflow/forms/stored-value.ts";
export { formatNumber } from "../workflow/forms/typed-number.ts";
export { isScriptTimeout, withCircuitBreaker } from "../workflow/scripts/circuit-breaker.ts";
export { computeFields } from "../workflow/scripts/computed-fields.ts";
export {
  loadScriptRunner,
  loadScriptRunner as loadScripts,
  type ScriptResult as Outcome,
  type ScriptRunner,
  type ScriptRunner as Scripts,
  tryLoadScriptRunner,
  tryLoadScriptRunner as tryLoadScripts,
} from "../workflow/scripts/scripts.ts";
export type { Panel } from "./module-view.ts";

// lazy, because the sanitizer and the markdown converter are large and rarely needed
export const TextPage = makeLazyComponent(() => import("../attachments/TextPage.vue")); // a notice or document
export const DiscussThread = makeLazyComponent(() => import("../discussion/DiscussThread.vue"));

interface ViewDeclaration {
  requests?: readonly object[];
  /** Creates the panel that the module's row in the main list opens. */
  panel?(): Panel;
  /** Name of the panel on the main page for third-party code: "iPayRollPnl". */
  panelName?: string;
  /** Globals for third-party code, by the object that holds them: "QXMS.MODEL". */
  globals?: Record<string, object>;
}

/** Called once by a module's view script. */
export function defineView(module: string, view: ViewDeclaration): void {
  const category = requestCategoryOfModule(module);
  exposeGlobals(view.globals ?? {});
  for (const requestType of view.requests ?? []) registerRequestType({ category, ...requestType } as RequestType);
  const panel = view.panel?.();
  if (view.panelName) Object.assign(mainPage() ?? {}, { [view.panelName]: panel });
  attachPanelToView(module, panel);
}
