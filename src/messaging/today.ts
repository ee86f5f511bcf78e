import { ref } from "vue";
import { GetNowDate } from "../core/date-time.ts";

const day = ref(GetNowDate());
const look = (): void => {
  day.value = GetNowDate();
};
setInterval(look, 30_000);
// a page that nobody sees may have slept over midnight
globalThis.document?.addEventListener("visibilitychange", look);

/** Views that show it change at midnight. */
export const today = (): string => day.value;
