import { GlobalErrorHandler } from "./boxes.ts";
import { phone } from "./phone.ts";

/** Whether the user allows what Android calls so. On a phone they are asked; a browser asks by itself, later. */
export const isAllowed = async (permission: string): Promise<boolean> =>
  (await phone()?.isAllowed?.(permission)) ?? true;

/** One notification of the phone, shown at once. */
export function ShowNotification(o: {
  id?: string;
  text?: string;
  icon?: string;
  data?: string;
  fnCb?: () => void;
}): void {
  const device = phone();
  const { id = String(Math.floor(Math.random() * 1e9)), text, data } = o;
  if (!device || !text) return;
  try {
    device.notify({ id, title: "", text, data });
    o.fnCb?.();
  } catch (error) {
    GlobalErrorHandler(String(error));
  }
}
