/** What must arrive whole: a request, a message or a file on its way. Whoever restarts the page waits for it. */
const running = new Set<Promise<unknown>>();

export const underWay = {
  add<T>(work: Promise<T>): Promise<T> {
    running.add(work);
    const done = () => running.delete(work);
    work.then(done, done);
    return work;
  },

  get isEmpty(): boolean {
    return running.size === 0;
  },

  /** Also what begins meanwhile; false when something is still on its way after that time. */
  async settled(patience: number): Promise<boolean> {
    const end = Date.now() + patience;
    while (running.size > 0) {
      const left = end - Date.now();
      if (left <= 0) return false;
      let timer: ReturnType<typeof setTimeout> | undefined;
      const over = new Promise((resolve) => {
        timer = setTimeout(resolve, left);
      });
      await Promise.race([Promise.allSettled([...running]), over]);
      clearTimeout(timer);
    }
    return true;
  },
};
