import { phone } from "./phone.ts";

/** Whether the user allows what Android calls so. On a phone they are asked; a browser asks by itself, later. */
export const isAllowed = async (permission: string): Promise<boolean> =>
  (await phone()?.isAllowed?.(permission)) ?? true;
