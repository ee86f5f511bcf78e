import { ShowInfo } from "./boxes.ts";
import { lpk, lpkMarkup } from "./lpk.ts";

/** Work that only the desktop client can do. */
export const ShowToPcProcess = (): void =>
  ShowInfo(lpk("Message"), lpkMarkup("Please login the desktop version to continue"));
