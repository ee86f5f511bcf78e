import { type AsyncComponentLoader, type Component, defineAsyncComponent, h, shallowRef } from "vue";
import { showException } from "../app/boxes.ts";
import { lpk } from "../app/lpk.ts";
import { isPageOutdated, reloadPage } from "../app/reload.ts";
import { retryLoadingUntilDone } from "../app/retry.ts";
import { masked } from "../app/screens.ts";
import { runSafely } from "../core/rethrow.ts";
import { layers } from "./layers.ts";
import { cancelNavigation, startNavigation } from "./pending-navigation.ts";

const tellFailure = (error: unknown) => showException("Unable to accomplish the specified operation", error);

/**
 * A tap that is being answered is a step like any other: back ends the waiting, and nothing opens later. `isWanted` tells
 * after each `await` whether its user still waits.
 */
export async function runCancellable<T>(answer: (isWanted: () => boolean) => Promise<T>): Promise<T> {
  const isWanted = startNavigation();
  const end = layers.open({ kind: "page", name: "Waiting", isOpen: isWanted, close() {} });
  try {
    return await answer(isWanted);
  } finally {
    end();
  }
}

/** Opens what has to be loaded first. */
export function openWhenLoaded<T>(loading: Promise<T>, open: (loaded: T) => void): Promise<void> {
  return runCancellable(async (isWanted) => {
    try {
      const loaded = await masked(loading);
      if (isWanted()) runSafely(() => open(loaded));
    } catch (error) {
      if (isWanted()) tellFailure(error);
    }
  });
}

/**
 * A part of a view whose script loads when the part is first shown. A failure shows in its place, with a button "Refresh",
 * and loading is also retried automatically.
 */
export function lazyComponent<T extends Component>(load: () => Promise<T | { default: T }>): T {
  const error = shallowRef<unknown>();
  let retry = () => {};

  async function refresh(): Promise<void> {
    const before = error.value;
    error.value = undefined;
    if (await isPageOutdated(before)) reloadPage();
    else retry();
  }
  const button = () => h("button", { type: "button", class: "ask-again", onClick: refresh }, lpk("Refresh"));
  const failure = () => h("p", { class: "quiet" }, [lpk("Unable to accomplish the specified operation"), button()]);

  /** Doesn't reject: what shows until the component has loaded stays the same after a failure. */
  const loader = () =>
    new Promise<T | { default: T }>((resolve) => {
      const attempt = () =>
        load().then(resolve, (reason) => {
          error.value = reason;
          throw reason;
        });
      retry = () => void attempt().catch(() => {});
      void retryLoadingUntilDone(attempt);
    });
  return defineAsyncComponent({
    loader: loader as AsyncComponentLoader<T>,
    loadingComponent: () => error.value && failure(),
  });
}

/** A tap on a view that is still on its way waits for it under the load mask. It opens only for who still waits. */
export class CContainerStatus {
  isHere = false;
  private waiting: { run: () => void; isWanted: () => boolean; end: () => void } | null = null;
  private failure: { tell: () => void; again?: () => void } | null = null;

  open(run: () => void): void {
    const first = this.letGo();
    const { failure } = this;
    cancelNavigation();
    if (this.isHere) {
      run();
    } else if (failure && !failure.again) {
      failure.tell();
    } else {
      // of two taps the first counts, unless its user has gone on
      void runCancellable((isWanted) => {
        const arrival = new Promise<void>((end) => {
          this.waiting = { run: first ?? run, isWanted, end };
        });
        return masked(arrival);
      });
      this.failure = null;
      failure?.again?.();
    }
  }

  /** `false` when nobody waits for the view any more: it stays out of sight until the next tap. */
  arrive(): boolean {
    if (this.isHere) return true;
    this.isHere = true;
    const run = this.letGo();
    // a view that is here and fails to open is no late one: that is told like any exception
    if (run) runSafely(run);
    return run !== undefined;
  }

  /** Whoever waits is told so. So is whoever taps from now on, unless a tap tries `again`. */
  fail(error: unknown, again?: () => void): void {
    if (this.isHere) return;
    const tell = () => tellFailure(error);
    this.failure = { tell, again };
    if (this.letGo()) tell();
  }

  /** Gives what the last tap wanted to open, if its user still waits. */
  private letGo(): (() => void) | undefined {
    const { waiting } = this;
    waiting?.end();
    this.waiting = null;
    return waiting?.isWanted() ? waiting.run : undefined;
  }

  // ---- by the names that others call ----

  get nCurStatus(): number {
    return this.isHere ? 2 : this.waiting ? 1 : 0;
  }
  set nCurStatus(status: number) {
    this.isHere = false;
    if (status === 2) this.arrive();
    else if (status === 1) this.open(() => {});
    else this.letGo();
  }
  IsInit = (): boolean => this.nCurStatus === 0;
  IsWaiting = (): boolean => this.nCurStatus === 1;
  IsCompleted = (): boolean => this.isHere;
  ChangeStatusToWaiting(fnCompleted: () => void): void {
    this.open(fnCompleted);
  }
  ChangeStatusToCompleted(): boolean {
    return this.arrive();
  }
}
