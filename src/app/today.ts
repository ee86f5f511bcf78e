import { ref } from "vue";
import { GetNowDate } from "../core/date-time.ts";

const currentDay = ref(GetNowDate());
const updateDay = (): void => {
  currentDay.value = GetNowDate();
};
setInterval(updateDay, 30_000);
// update when the page is shown again, because timers of hidden pages may be paused
globalThis.document?.addEventListener("visibilitychange", updateDay);

/** Returns the current day. Reactive: changes at midnight. */
export const getToday = (): string => currentDay.value;
