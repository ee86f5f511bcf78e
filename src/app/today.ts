import { ref } from "vue";
import { GetNowDate } from "../core/date-time.ts";

const day = ref(GetNowDate());
const update = (): void => {
  day.value = GetNowDate();
};
setInterval(update, 30_000);
// update when the page is shown again, because timers of hidden pages may be paused
globalThis.document?.addEventListener("visibilitychange", update);

/** Returns the current day. Reactive: changes at midnight. */
export const today = (): string => day.value;
