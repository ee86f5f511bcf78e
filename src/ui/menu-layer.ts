import { onBeforeUnmount, onMounted } from "vue";
import { pageNav } from "./page-nav.ts";

/** For what lies over a view: the phone's back button closes it before it leaves the view. */
export function useMenuLayer(title: string, close: () => void): { leave(): void } {
  let isOpen = true;
  const leave = (): void => {
    if (!isOpen) return;
    isOpen = false;
    close();
  };
  onMounted(() => {
    pageNav().setLayer("menu", { isOpen: () => isOpen, close: leave });
    pageNav().PushState({ title, query: title });
  });
  onBeforeUnmount(() => {
    isOpen = false;
  });
  return { leave };
}
