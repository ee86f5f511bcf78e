import { onActivated, onBeforeUnmount, onDeactivated, onMounted } from "vue";
import { pageNav } from "./page-nav.ts";

type Close = () => void;

/** The last one that was opened is closed first; menus close before the pages on which they lie. */
const open: Record<"menu" | "module", Close[]> = { menu: [], module: [] };

function useLayer(name: "menu" | "module", title: string, close: Close): { leave: Close; join: Close; forget: Close } {
  const forget = (): boolean => {
    const index = open[name].indexOf(leave);
    if (index >= 0) open[name].splice(index, 1);
    return index >= 0;
  };
  const leave = (): void => {
    if (forget()) close();
  };
  // a view that comes back without it tells it so once more
  let isGone = false;
  const join = (): void => {
    if (!isGone && !open[name].includes(leave)) open[name].push(leave);
  };
  onMounted(() => {
    join();
    pageNav().setLayer(name, { isOpen: () => open[name].length > 0, close: () => open[name].at(-1)?.() });
    pageNav().PushState({ title, query: title });
  });
  onBeforeUnmount(() => {
    isGone = true;
    forget();
  });
  return { leave, join, forget };
}

/** For what lies over a view: the phone's back button closes it before it leaves the view. */
export const useMenuLayer = (title: string, close: Close) => useLayer("menu", title, close);

/** The same for a whole page over the view, which may have menus of its own. */
export function usePageLayer(title: string, close: Close): void {
  const { join, forget } = useLayer("module", title, close);
  // it goes to the back with its view
  onDeactivated(forget);
  onActivated(join);
}
