import { GlobalErrorHandler } from "../../app/boxes.ts";
import { phone } from "../../app/phone.ts";

/** Shows a notification of the phone at once. */
export function ShowNotification(options: {
  id?: string;
  text?: string;
  icon?: string;
  data?: string;
  fnCb?: () => void;
}): void {
  const device = phone();
  const { id = String(Math.floor(Math.random() * 1e9)), text, data } = options;
  if (!device || !text) return;
  try {
    device.showNotification({ id, title: "", text, data });
    options.fnCb?.();
  } catch (error) {
    GlobalErrorHandler(String(error));
  }
}
