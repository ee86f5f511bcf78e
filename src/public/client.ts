/** Public API for the entry scripts and managers of modules: `#client`. */
export { attachmentUrl, mediaUrl, serverUrl } from "../app/address.ts";
export {
  askChoice,
  askYesNo,
  Confirm,
  ShowError,
  ShowInfo,
  showDesktopVersionNeeded,
  showException,
  showFailure,
  showSecret,
} from "../app/boxes.ts";
export { joinList, lpk, lpkList, lpkTip } from "../app/lpk.ts";
export { postToThirdPartyPages } from "../app/messages.ts";
export { models } from "../app/models.ts";
export * from "../app/notifications.ts";
export { phone } from "../app/phone.ts";
export { timeoutErrorId } from "../app/reply.ts";
export { refreshWithRetry, retryUntilDone } from "../app/retry.ts";
export { asStartUpTask } from "../app/start-up.ts";
export { RegistUserDetailTopBtn } from "../app/user-buttons.ts";
export { LatestOnly } from "../core/latest-only.ts";
export { rethrowLater, runSafely } from "../core/rethrow.ts";
export * from "../model/conditions.ts";
export { CurrentRecord } from "../model/current-record.ts";
export * from "../model/extension.ts";
export * from "../model/paged-service.ts";
export * from "../model/service.ts";
export * from "../model/setting-table.ts";
export { gridRow, markFormer } from "../model/table-rows.ts";
export * from "../model/tables-mgr.ts";
export { PlaySound } from "../ui/sound.ts";
export { findRequestTypeIds } from "./expose-globals.ts";
export { defineModule } from "./module.ts";
export { ModuleController } from "./module-controller.ts";
