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
  measurePosition,
} from "../device/position.ts";
export { CDiscussEditor } from "../discussion/discuss-editor.ts";
export { threadCalls } from "../discussion/thread-calls.ts";
export * from "../model/query-editors.ts";
export * from "../model/query-fields.ts";
export { default as ChoiceSheet } from "../ui/ChoiceSheet.vue";
export { default as LayerPage } from "../ui/LayerPage.vue";
export { addColon, addSpaceAfterLabel, removeColon } from "../ui/label.ts";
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
export { markComponentRaw, viewport } from "../ui/viewport.ts";
export { autofill } from "../workflow/forms/autofill.ts";
export { codecs } from "../workflow/forms/codecs.ts";
export * from "../workflow/forms/employee.ts";
export * from "../workflow/forms/field.ts";
export * from "../workflow/forms/field-types.ts";
export { makeFieldType } from "../workflow/forms/form-field.ts";
export { defineFormModel } from "../workflow/forms/form-model.ts";
export { Formulas } from "../workflow/forms/formulas.ts";
export { jobPostings, lessons, type PagedList, type PageQuery } from "../workflow/forms/paged-lists.ts";
export { pagedPicker } from "../workflow/forms/paged-picker.ts";
export { defineRequestType } from "../workflow/forms/register-workflow.ts";
export * from "../workflow/forms/scheme-fields.ts";
export { isEmptyValue, isMarkedUnanswered } from "../workflow/forms/stored-value.ts";
export { formatNumber, maxShownDecimals, readLeadingNumber } from "../workflow/forms/typed-number.ts";
export { isScriptTimeout, withCircuitBreaker } from "../workflow/scripts/circuit-breaker.ts";
export { computeFields } from "../workflow/scripts/computed-fields.ts";
export {
  loadScriptRunner,
  type ScriptResult,
  type ScriptRunner,
  tryLoadScriptRunner,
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
