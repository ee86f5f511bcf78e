/** How long nothing may move in a request. */
export const patience = {
  milliseconds: 60_000,
  /** With or without news the server answers a waiting request within 50 seconds: after that its connection is dead. */
  waiting: 65_000,
};

/** Breaks a request off in which nothing has moved for that long. */
export function watchOver(breakOff: () => void, longest = patience.milliseconds) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const watch = {
    isOver: false,
    end: () => clearTimeout(timer),
    moves(): void {
      watch.end();
      timer = setTimeout(() => {
        watch.isOver = true;
        breakOff();
      }, longest);
    },
  };
  watch.moves();
  return watch;
}
